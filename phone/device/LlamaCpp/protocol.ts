import type { ReplyMode } from '../../ports/chatLoop.ts';
import type { EngineEvents } from '../../ports/engineEvents.ts';
import type { ReplOptions } from '../../ports/LlamaCpp.ts';

/** The app searches a chat's output for this text. */
export const MODEL_FAILED = 'failed to initialize llama model';
export const OUT_OF_MEMORY = 'std::bad_alloc';

/** The hardware to use. "" is the processor. */
export type Devices = string;

/** Options of a chat loop, with real paths and without settings that the engine doesn't use. */
export interface ChatOptions extends Omit<ReplOptions, 'unused' | 'npuDevices'> {
  devices: Devices;
  /** Folder for incomplete files. */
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
  /** 0 chooses the size that the text needs. */
  contextSize: number;
  tokenLimit: number;
  /** For background jobs: can be interrupted quickly, and fails if the text is cut before its grammar allows an end. */
  isJob: boolean;
}

export interface PictureRequest {
  model: string;
  image: string;
  projector: string;
}

/**
 * The calls that the engine's process handles. A call can take long (a chat loop is one call). While it runs, it
 * reports events and accepts commands.
 */
export interface EngineCalls {
  prepare: { input: Devices; output: undefined };
  infer: { input: InferOptions; output: string };
  chat: { input: ChatOptions; output: undefined };
}
export type CallName = keyof EngineCalls;

/** Commands for a running call. */
export type Command =
  | { kind: 'stop' }
  | { kind: 'close' }
  | {
      kind: 'input';
      text: string;
      grammar: string;
      mode: ReplyMode | null;
      image?: string;
      /** The text is only taken if all of it fits into the context. "TAKEN" follows. */
      mustFit: boolean;
    };

export type ToEngine = { id: number } & (
  | { [Name in CallName]: { call: Name; input: EngineCalls[Name]['input'] } }[CallName]
  | { command: Command }
);

/** An event's name and payload. */
export type EventReport = {
  [Name in keyof EngineEvents]: [name: Name, payload: EngineEvents[Name]];
}[keyof EngineEvents];

/** "TAKEN" tells what share of a text that must fit does so. From 1 on it was taken. */
export type Report = EventReport | [name: 'TAKEN', share: number];

export type FromEngine =
  | { id: number; report: Report }
  | { id: number; result: string | undefined }
  | { id: number; error: string }
  /** The engine has started or ended another process. */
  | { process: number; runs: boolean };
