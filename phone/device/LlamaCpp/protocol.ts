import type { EngineEvents } from '../../ports/engineEvents.ts';
import type { ReplOptions } from '../../ports/LlamaCpp.ts';

/** The app looks for these words in what a chat reports. */
export const MODEL_FAILED = 'failed to initialize llama model';
export const OUT_OF_MEMORY = 'std::bad_alloc';

/** Which hardware computes: "" is the processor. */
export type Devices = string;

/** A chat loop's values, with paths of this machine and without what the engine has no use for. */
export interface ChatOptions extends Omit<ReplOptions, 'unused' | 'npuDevices'> {
  devices: Devices;
  /** Where files grow until they are whole. */
  workFolder: string;
}

export interface InferOptions {
  devices: Devices;
  workFolder: string;
  model: string;
  cacheFile: string;
  logFile: string;
  prompt: string;
  stopString: string;
  grammar: string;
  /** 0 makes it as large as the text needs. */
  contextSize: number;
  tokenLimit: number;
  /** For the background queue: it gives way quickly, and fails when it is cut where its grammar wants more. */
  isJob: boolean;
}

export interface PictureRequest {
  model: string;
  image: string;
  projector: string;
}

/**
 * What the engine's process does when called. A call may take long (a chat loop is one call);
 * until it is answered it raises events, and can be told things.
 */
export interface EngineCalls {
  prepare: { input: Devices; output: undefined };
  infer: { input: InferOptions; output: string };
  chat: { input: ChatOptions; output: undefined };
}
export type CallName = keyof EngineCalls;

/** What a running call can be told. */
export type Command =
  | { kind: 'stop' }
  | { kind: 'close' }
  | { kind: 'input'; text: string; grammar: string; isRegeneration: boolean; image?: string };

export type ToEngine = { id: number } & (
  | { [Name in CallName]: { call: Name; input: EngineCalls[Name]['input'] } }[CallName]
  | { command: Command }
);

/** An event's name and payload. */
export type Report = { [Name in keyof EngineEvents]: [name: Name, payload: EngineEvents[Name]] }[keyof EngineEvents];

export type FromEngine =
  | { id: number; report: Report }
  | { id: number; result: string | undefined }
  | { id: number; error: string }
  /** A further process that the engine started or ended. */
  | { process: number; runs: boolean };
