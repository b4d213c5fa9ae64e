import { Database } from '../database/Database.ts';
import { memoriesInTurn } from './collecting/createNewMemoriesForSession.ts';
import { spokenText } from './collecting/cutWindows.ts';
import { forgetMany, replaceRawText } from './forget.ts';
import { dropDerived } from './forgetText.ts';

interface DeletedMessage {
  timestamp: number;
  message: string;
  /** Set when the message was edited, not deleted. */
  newText?: string;
}

/**
 * Removes deleted messages from the chat's memories, and from what was made of them. Several memories may contain the same
 * message. `isVersion`: they were only replaced by another version of the same reply.
 */
export function forgetMessages(
  sessionId: string,
  messages: readonly DeletedMessage[],
  isVersion = false,
): Promise<void> {
  return memoriesInTurn(sessionId, async () => {
    const { MEMORY } = await Database.getInstance();
    const characterIds = new Set<string | null>();
    for (const memory of await MEMORY.findMemoriesOfChat(sessionId)) {
      const { minTimestamp, maxTimestamp, rawText } = memory;
      const own = messages.filter(({ timestamp }) => timestamp >= minTimestamp && timestamp <= maxTimestamp);
      const left = own.reduce((text, message) => withoutMessage(text, message), rawText ?? '');
      if (left === (rawText ?? '')) continue;
      if (left.trim()) await replaceRawText(memory, left);
      else await forgetMany([memory]);
      characterIds.add(memory.characterId);
    }
    const text = messages.map(({ message }) => message).join('\n');
    for (const id of characterIds) if (id && !isVersion) await dropDerived(id, text);
  });
}

/** Deletes the memories of this chat, or of all chats, and what was made of them. */
export function forgetChats(sessionId?: string): Promise<void> {
  return memoriesInTurn(sessionId ?? 'all chats', async () => {
    const { MEMORY } = await Database.getInstance();
    const memories = await MEMORY.findMemoriesOfChat(sessionId);
    await forgetMany(memories);
    for (const id of new Set(memories.map(({ characterId }) => characterId))) {
      const own = memories.filter(({ characterId }) => characterId === id);
      if (id) await dropDerived(id, own.map(({ rawText, summary }) => `${rawText}\n${summary}`).join('\n'));
    }
  });
}

/** Memories that the user stored by hand contain the messages unchanged. */
function withoutMessage(rawText: string, { message, newText }: DeletedMessage): string {
  for (const text of [spokenText(message), message]) {
    const found = text ? findLine(rawText, text) : undefined;
    if (!found) continue;
    const [start, words, end] = found;
    const line = newText
      ? rawText.slice(start, words) + spokenText(newText) + rawText.slice(words + text.length, end)
      : '';
    return rawText.slice(0, start) + line + rawText.slice(end);
  }
  return rawText;
}

/** Finds a message: the start of its line, the start of its text, and its end. */
function findLine(rawText: string, text: string): [start: number, words: number, end: number] | undefined {
  for (let at = rawText.indexOf(`: ${text}`); at >= 0; at = rawText.indexOf(`: ${text}`, at + 1)) {
    const start = at ? rawText.lastIndexOf('\n', at - 1) + 1 : 0;
    const words = at + 2;
    const rest = rawText.slice(words + text.length);
    const isWhole = /^(\n?$|\n[^\n:]+: )/.test(rest);
    if (isWhole && !rawText.slice(start, at).includes(': '))
      return [start, words, rawText.length - rest.length + (rest ? 1 : 0)];
  }
  return undefined;
}
