import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { Database } from '../../app/services/database/Database.ts';
import { createDevice } from '../../phone/device/device.ts';
import type { Statement } from '../../phone/ports/database.ts';
import { connectPhone } from '../../phone/ports/phone.ts';

const SESSIONS = 2000;
const MESSAGES = 100_000;
const RUNS = 50;
const WORDS = 'the quiet harbour keeps its lamps lit while small boats come home through rain and morning fog'.split(
  ' ',
);

/** Measures queries of a large chat history. */
export async function benchStorage(): Promise<void> {
  const dataFolder = await mkdtemp(join(tmpdir(), 'veyra-bench-'));
  const device = await createDevice({ dataFolder, assetsFolder: resolve('app/assets'), checks: false, services: {} });
  connectPhone(device.ports);
  try {
    const database = await Database.getInstance();
    await fill(database);
    console.log(`\n${MESSAGES.toLocaleString()} messages in ${SESSIONS.toLocaleString()} chats`);
    console.table(await measure(database));
  } finally {
    await device.close();
    await rm(dataFolder, { recursive: true, force: true });
  }
}

type Figures = Record<string, { 'median ms': number; 'slowest ms': number; 'at most': number }>;

async function measure(database: Database): Promise<Figures> {
  const steps: [string, number, (run: number) => Promise<unknown>][] = [
    ['first page of the history', 50, () => database.getChatHistoryGroups()],
    ['the same with a search text', 50, () => database.getChatHistoryGroups('harbour 7')],
    ['the same, nothing found', 50, () => database.getChatHistoryGroups('no such text')],
    ['newest 30 messages of a chat', 5, (run) => database.findChatHistoryBySessionId(`chat-${run * 7}`, 0, null, 30)],
    ['newest messages of a character', 5, (run) => database.CHAT.getChatHistoriesByCharacterId(`custom-${run % 20}`)],
    ['chats of a character', 50, (run) => database.CHAT.countCharacterSessions(`custom-${run % 20}`)],
    ['store one message', 50, (run) => database.insertChatHistory(message(run, MESSAGES + run))],
  ];
  const table: Figures = {};
  for (const [name, limit, step] of steps) {
    const times: number[] = [];
    for (let run = 0; run < RUNS; run++) {
      const start = performance.now();
      await step(run);
      times.push(performance.now() - start);
    }
    times.sort((a, b) => a - b);
    const rounded = (time = 0) => Math.round(time * 100) / 100;
    table[name] = { 'median ms': rounded(times[RUNS / 2]), 'slowest ms': rounded(times.at(-1)), 'at most': limit };
  }
  return table;
}

async function fill(database: Database): Promise<void> {
  const statements: Statement[] = [];
  for (let session = 0; session < SESSIONS; session++) {
    statements.push({
      sql: 'INSERT INTO ChatHistoryGroup (SessionId, Name, ChatType, CharacterId, Created) VALUES (?, ?, 0, ?, 0)',
      values: [`chat-${session}`, `Chat ${session}`, `custom-${session % 20}`],
    });
  }
  for (let index = 0; index < MESSAGES; index++) {
    const { sessionId, timestamp, message: text, characterId } = message(index % SESSIONS, index);
    statements.push({
      sql: 'INSERT INTO ChatHistory (SessionId, Timestamp, Message, CharacterId) VALUES (?, ?, ?, ?)',
      values: [sessionId, timestamp, text, characterId],
    });
  }
  await database.db.batch(statements);
}

/** About 400 characters. The speakers alternate. */
function message(session: number, index: number) {
  const words = Array.from({ length: 70 }, (_, word) => WORDS[(index * 31 + word * 7) % WORDS.length]);
  const fromUser = Math.floor(index / SESSIONS) % 2 === 0;
  return {
    sessionId: `chat-${session}`,
    timestamp: 1_700_000_000_000 + index * 1000,
    message: `${words.join(' ')} ${index}`,
    characterId: fromUser ? 'user' : `custom-${session % 20}`,
  };
}
