import type { Bytes, Path } from './paths.ts';

/** The error of `run` after the session was released or lost. */
export const NOT_LOADED = 'Model is not loaded';

/** A loaded model. It is released when the page closes. */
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
  /** The dimensions of the whole output, even with `first`. */
  dims: number[];
  /** Integers and booleans are converted to numbers. */
  data: Float32Array | number[] | string[];
}

export interface OnnxSessionOptions {
  /** Tried in order. Unavailable ones are skipped, and the CPU is always the last choice. */
  executionProviders?: readonly string[];
}

export interface OnnxRunOptions {
  /** Returns only this many values of these outputs. */
  first?: Record<string, number>;
}

export interface Onnx {
  createSession(model: Path | Bytes, options?: OnnxSessionOptions): Promise<OnnxSession>;
  /** Throws `NOT_LOADED` after the session was released or lost. */
  run(
    session: OnnxSession,
    inputs: Record<string, OnnxInput>,
    options?: OnnxRunOptions,
  ): Promise<Record<string, OnnxOutput>>;
  /** Converts the published weights of a RoBERTa text classifier ("safetensors") to a model. Takes a few seconds. */
  convertClassifier(weights: Path, model: Path, onProgress?: (fraction: number) => void): Promise<void>;
  /** Does nothing if it was already released. */
  release(session: OnnxSession): Promise<void>;
}
