import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import type { NewMemory } from '../../database/DBMemoryService.ts';
import { removeThinkingTags } from '../../utils/text.ts';

const WINDOW = 5;
/** Neighbours share two messages, so that what belongs together stands together in one of them. */
const STEP = 3;

export interface Speakers {
  user: string;
  character: string;
}

/** A conversation in overlapping pieces. What follows the last whole piece waits for more. */
export function cutWindows(
  messages: readonly ChatHistoryEntry[],
  speakers: Speakers,
): Pick<NewMemory, 'minTimestamp' | 'maxTimestamp' | 'rawText'>[] {
  const spoken = messages.flatMap((message) => {
    const text = withoutToolCalls(removeThinkingTags(message.message));
    return text ? [{ ...message, text }] : [];
  });
  const windows = [];
  for (let start = 0; start + WINDOW <= spoken.length; start += STEP) {
    const window = spoken.slice(start, start + WINDOW);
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

function withoutToolCalls(text: string): string {
  return text.replace(/<tool_call>[\s\S]*?<\/tool_call>/g, '').trim();
}
