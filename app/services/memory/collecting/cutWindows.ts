import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { NewMemory } from '../../database/DBMemoryService.ts';
import { removeThinkingTags } from '../../utils/text.ts';

export const WINDOW_SIZE = 5;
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
  const spoken = messages.filter(({ message }) => spokenText(message));
  const windows = [];
  for (let start = 0; start + WINDOW_SIZE <= spoken.length; start += STEP) {
    const window = spoken.slice(start, start + WINDOW_SIZE);
    const times = window.map(({ timestamp }) => timestamp);
    windows.push({
      minTimestamp: Math.min(...times),
      maxTimestamp: times.at(-1) ?? 0,
      rawText: linesOf(window, speakers),
    });
  }
  return windows;
}

/** The messages as memories contain them. */
export function linesOf(messages: readonly ChatHistoryEntry[], speakers: Speakers): string {
  const lines = messages.map(({ characterId, message }) => {
    const text = spokenText(message);
    return text && `${characterId === 'user' ? speakers.user : speakers.character}: ${text}\n`;
  });
  return lines.join('');
}

/** Removes reasoning and tool calls. */
export function spokenText(message: string): string {
  return removeThinkingTags(message)
    .replace(/<tool_call>[\s\S]*?<\/tool_call>/g, '')
    .trim();
}
