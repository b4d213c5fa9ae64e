/*
 * Starts a chat loop in LiteRT-LM, which takes the system text and the earlier turns separately
 * instead of one formatted prompt. Tags are stripped from the system text only; the turns keep
 * their wording.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import type { SamplerPreset } from '../../../models/User.ts';
import type { ChatHistoryTurn } from '../ChatService.ts';
import type { NativeChatService } from './NativeChatService.ts';
import { startLater } from './startLater.ts';

/** Removes the special tokens of a format: this engine adds its own. */
export function withoutTags(text: string): string {
  // Only the part up to the last ">" can hold a whole tag: "<s>Hi</s> 1 < 2" becomes "Hi 1 < 2".
  // Without a ">" the text stays as it is.
  const end = text.lastIndexOf('>') + 1;
  return text.slice(0, end).replace(/<[^>]*>/g, '') + text.slice(end);
}

export async function startReplLiteRTLM(
  engine: NativeChatService,
  start: { modelPath: string; systemText: string; history: ChatHistoryTurn[]; samplerPreset: SamplerPreset },
): Promise<void> {
  const { modelPath, systemText, history, samplerPreset } = start;
  const turns = history.map(({ fromUser, message }) => ({
    role: fromUser ? ('user' as const) : ('assistant' as const),
    content: message,
  }));
  startLater(engine, () =>
    phone.LiteRtLm.repl_start(
      modelPath,
      withoutTags(systemText),
      turns,
      samplerPreset.temp,
      samplerPreset.topP,
      samplerPreset.topK,
      engine.run,
    ),
  );
}
