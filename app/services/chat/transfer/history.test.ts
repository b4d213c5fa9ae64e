import { beforeEach, expect, test } from 'vitest';
import { Database } from '../../database/Database.ts';
import { exportChatHistory } from './exportChatHistory.ts';
import { importChatHistory } from './importChatHistory.ts';

const SESSION = 'session';
const database = await Database.getInstance();

async function store(...messages: [characterId: string, message: string][]) {
  await database.replaceChatHistory(
    SESSION,
    messages.map(([characterId, message], index) => ({ characterId, message, timestamp: index + 1 })),
  );
}

const stored = async () =>
  (await database.findChatHistoryBySessionId(SESSION)).map(({ characterId, message }) => [characterId, message]);

beforeEach(() => store(['user', 'a'], ['user', 'b'], ['max', 'c'], ['user', 'd']));

test('exports pairs, which import as they were', async () => {
  const text = await exportChatHistory(SESSION);
  expect(text).toBe('{"internal":[["a\\n\\nb","c"],["d",""]]}');
  await importChatHistory(SESSION, 'max', text);
  expect(await stored()).toEqual([
    ['user', 'a\n\nb'],
    ['max', 'c'],
    ['user', 'd'],
  ]);
});

test('a chat that begins with a reply exports an empty question', async () => {
  await store(['max', 'hello'], ['user', 'a'], ['max', 'b'], ['mia', 'c']);
  expect(await exportChatHistory(SESSION)).toBe('{"internal":[["","hello"],["a","b\\n\\nc"]]}');
});

test('imports pairs one minute apart, and skips other entries', async () => {
  const before = Date.now();
  await importChatHistory(SESSION, 'max', '{"internal":[["a","b"],["lost"],["c","d"],["<|BEGIN-VISIBLE-CHAT|>","e"]]}');
  const messages = await database.findChatHistoryBySessionId(SESSION);
  const ages = messages.map(({ timestamp }) => Math.round((timestamp - before) / 1000));
  expect(messages.map(({ message }) => message)).toEqual(['a', 'b', 'c', 'd', 'e']);
  expect(ages).toEqual([-240, -210, -180, -150, -90]);
});

test('imports lists of roles without system texts, the last one now', async () => {
  const messages = [
    { role: 'system', content: 's' },
    { role: 'user', content: 'a' },
    { role: 'assistant', content: 'b' },
    { role: 'user', content: [{ type: 'image_url' }, { type: 'text', text: 'c' }] },
  ];
  await importChatHistory(SESSION, 'max', JSON.stringify({ internal: [], messages }));
  expect(await stored()).toEqual([
    ['user', 'a'],
    ['max', 'b'],
    ['user', 'c'],
  ]);
  const last = await database.getLatestMessageForSessionId(SESSION);
  expect(Date.now() - (last?.timestamp ?? 0)).toBeLessThan(60_000);
});

test.each(['no JSON', 'null', '{}', '{"internal":[["lost"]]}', '{"messages":[{"role":"system","content":"s"}]}'])(
  'refuses %s and keeps what is there',
  async (text) => {
    await expect(importChatHistory(SESSION, 'max', text)).rejects.toThrow();
    expect(await stored()).toHaveLength(4);
  },
);
