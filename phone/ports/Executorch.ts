/*
 * Starts a chat loop for one of five model kinds; messages and events then go through the
 * inherited `ChatLoop`.
 */
import type { ChatLoop } from './chatLoop.ts';
import type { Path, Source } from './paths.ts';

export type ExecutorchKind = 'gemma' | 'gemma3' | 'qwen3' | 'llama3' | 'phi_4_mini';

export interface Executorch extends ChatLoop {
  repl_start(
    model: Source,
    tokenizerFile: Path,
    kind: ExecutorchKind,
    prompt: string,
    longestReply: number,
    run?: string,
  ): Promise<void>;
}
