import type { Bytes, Path } from './paths.ts';

/** What `run` says when the session is released or lost. */
export const NOT_LOADED = 'Model is not loaded';

/** A loaded model. It ends with the page. */
export interface OnnxSession {
  readonly id: string;
}

/** Row-major. */
export type OnnxInput = { dims: readonly number[] } & (
  | { type: 'int64'; data: readonly number[] }
  | { type: 'float32'; data: Float32Array | readonly number[] }
  | { type: 'string'; data: readonly string[] }
);

export interface OnnxOutput {
  /** Of the whole output, also when only its first values were asked for. */
  dims: number[];
  /** Whole numbers and truth values come as plain numbers. */
  data: Float32Array | number[] | string[];
}

export interface OnnxSessionOptions {
  /** Tried in order. What this machine hasn't got is passed over; the processor always serves. */
  executionProviders?: readonly string[];
}

export interface OnnxRunOptions {
  /** Only so many values of these outputs. */
  first?: Record<string, number>;
}

export interface Onnx {
  createSession(model: Path | Bytes, options?: OnnxSessionOptions): Promise<OnnxSession>;
  /** Fails with `NOT_LOADED` once the session is released or lost. */
  run(
    session: OnnxSession,
    inputs: Record<string, OnnxInput>,
    options?: OnnxRunOptions,
  ): Promise<Record<string, OnnxOutput>>;
  /** Makes a model from the published weights of a RoBERTa text classifier ("safetensors"), in some seconds. */
  convertClassifier(weights: Path, model: Path, onProgress?: (fraction: number) => void): Promise<void>;
  /** Harmless when it is gone already. */
  release(session: OnnxSession): Promise<void>;
}
