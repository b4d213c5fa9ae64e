import { Database } from '../../database/Database.ts';
import { isRecord } from '../../utils/values.ts';
import { withoutResults } from '../turns/replyMarks.ts';

export interface ImportedMessage {
  timestamp: number;
  message: string;
  characterId: string;
}

const MINUTE_MS = 60_000;
/** Some files contain this in place of an empty text. */
const NOBODY = '<|BEGIN-VISIBLE-CHAT|>';

const isText = (value: unknown): value is string => typeof value === 'string';

/** Pairs of a user's text and its reply, one minute apart. Empty texts are left out. */
function readPairs(entries: unknown[], characterId: string, now: number): ImportedMessage[] {
  const start = now - entries.length * MINUTE_MS;
  return entries
    .filter((entry): entry is [string, string] => Array.isArray(entry) && isText(entry[0]) && isText(entry[1]))
    .flatMap(([question, reply], index) => [
      { timestamp: start + index * MINUTE_MS, message: question, characterId: 'user' },
      { timestamp: start + index * MINUTE_MS + MINUTE_MS / 2, message: reply, characterId },
    ])
    .filter(({ message }) => message !== '' && message !== NOBODY);
}

const secondsBetween = (least: number, most: number) => least + Math.floor(Math.random() * (most - least + 1));

/** Random times, mostly short, sometimes with a longer break. */
const pauseMs = () => 1000 * (Math.random() < 0.8 ? secondsBetween(10, 30) : secondsBetween(60, 300));

/** A content may be a list of texts and pictures. Pictures are left out. */
function textOf(content: unknown): string | undefined {
  if (isText(content)) return content;
  const parts: unknown[] = Array.isArray(content) ? content : [];
  const texts = parts.flatMap((part) => (isRecord(part) && isText(part.text) ? part.text : []));
  return texts.length ? texts.join('\n\n') : undefined;
}

/** A list of roles and contents. The last message gets the current time. */
function readMessages(entries: unknown[], characterId: string, now: number): ImportedMessage[] {
  const messages: ImportedMessage[] = [];
  let timestamp = now;
  for (const entry of [...entries].reverse()) {
    const { role, content } = (entry ?? {}) as { role?: unknown; content?: unknown };
    const message = textOf(content);
    if (role !== 'system' && message !== undefined) {
      messages.push({ timestamp, message, characterId: role === 'user' ? 'user' : characterId });
    }
    timestamp -= pauseMs();
  }
  return messages.reverse();
}

/** Fails for a file without messages. */
export function readChatHistory(text: string, characterId: string): ImportedMessage[] {
  const { internal, messages } = (JSON.parse(text) ?? {}) as { internal?: unknown; messages?: unknown };
  const now = Date.now();
  let imported: ImportedMessage[] = [];
  if (Array.isArray(internal) && internal.length) imported = readPairs(internal, characterId, now);
  else if (Array.isArray(messages)) imported = readMessages(messages, characterId, now);
  if (!imported.length) throw new Error('Unsupported chat history format');
  return imported.map((entry) =>
    entry.characterId === 'user' ? entry : { ...entry, message: withoutResults(entry.message, 0) },
  );
}

/** Replaces the session's messages. After a failure nothing has changed. */
export async function importChatHistory(sessionId: string, characterId: string, text: string): Promise<void> {
  const database = await Database.getInstance();
  await database.replaceChatHistory(sessionId, readChatHistory(text, characterId));
}
