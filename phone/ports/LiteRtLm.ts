/*
 * Starts a chat from a system prompt and earlier turns. Its `repl_send_msg` takes no flag, grammar
 * or mode, so it can't stand in for a `ChatLoop`.
 */
import type { EngineEvents } from './engineEvents.ts';
import type { Events } from './events.ts';
import type { Path, Source } from './paths.ts';

export interface LiteRtLm extends Events<EngineEvents> {
  repl_start(
    model: Source,
    systemPrompt: string,
    history: { role: 'user' | 'assistant'; content: string }[],
    temperature: number,
    topP: number,
    topK: number,
    run?: string,
  ): Promise<void>;
  /** "###KILL###" ends the loop. */
  repl_send_msg(text: string, image?: Path | null, run?: string): Promise<void>;
}
