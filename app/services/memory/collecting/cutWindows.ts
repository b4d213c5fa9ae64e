import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { NewMemory } from '../../database/DBMemoryService.ts';
import { removeThinkingTags } from '../../utils/text.ts';

const WINDOW_SIZE = 5;
/** Windows overlap by two messages, so that related messages are in the same one. */
const STEP = 3;

export interface Speakers {
  user: string;
  character: string;
}

/** Splits a conversation into overlapping windows. Messages after the last full window are left for later. */
export function cutWindows(
  messages: readonly ChatHistoryEntry[],
  speakers: Speakers,
): Pick<NewMemory, 'minTimestamp' | 'maxTimestamp' | 'rawText'>[] {
  const spoken = messages.flatMap((message) => {
    const text = spokenText(message.message);
    return text ? [{ ...message, text }] : [];
  });
  const windows = [];
  for (let start = 0; start + WINDOW_SIZE <= spoken.length; start += STEP) {
    const window = spoken.slice(start, start + WINDOW_SIZE);
    const times = window.map(({ timestamp }) => timestamp);
    windows.push({
      minTimestamp: Math.min(...times),
      maxTimestamp: times.at(-1) ?? 0,
      rawText: window
        .map(({ characterId, text }) => `${characterId === 'user' ? speakers.user : speakers.character}: ${text}\n`)
        .join(''),
    });
  }
  return windows;
}

/** Removes reasoning and tool calls. */
export function spokenText(message: string): string {
  return removeThinkingTags(message)
    .replace(/<tool_call>[\s\S]*?<\/tool_call>/g, '')
    .trim();
}
