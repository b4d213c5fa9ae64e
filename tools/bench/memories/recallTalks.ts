import { VEYRA } from '../../../app/models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA } from '../../../app/models/User.ts';
import { Database } from '../../../app/services/database/Database.ts';
import { BgeM3EmbeddingService } from '../../../app/services/memory/BgeM3EmbeddingService.ts';
import { createNewMemoriesForSession } from '../../../app/services/memory/collecting/createNewMemoriesForSession.ts';
import { LongTermMemoryService } from '../../../app/services/memory/LongTermMemoryService.ts';
import { readChats } from './readChats.ts';
import { spread } from './spread.ts';
import { textOf } from './textOf.ts';

const DAY = 86_400_000;
const MINUTE = 60_000;
const OLD_CHAT = 'old-chat';
const OLD_MESSAGES = 800;
/** Bytes of conversation in the context of a small model. */
const ROOM = 12_000;

interface Question {
  asked: string;
  /** Words of the memory that answers it. */
  answer: string;
}

/**
 * The user has told a character things in twenty talks of the last month, and asks about them later: in a new chat, and in
 * one that has been going on for years. The memories are made as in the app, but without summaries, as after a recent talk.
 */
export async function recallTalks(): Promise<void> {
  const questions = await talk();
  await LongTermMemoryService.runMemoryProcess(false, undefined, Number.POSITIVE_INFINITY);
  const embeddings = await BgeM3EmbeddingService.createInstance();
  const missed: string[] = [];
  const ask = async (sessionId: string) => {
    const waits: number[] = [];
    let right = 0;
    for (const { asked, answer } of questions) {
      const chat = await LongTermMemoryService.createInstance(VEYRA.id, embeddings, { sessionId, room: () => ROOM });
      const began = performance.now();
      const [found] = (await chat.recall(asked, 'Veyra')) ?? [];
      waits.push(performance.now() - began);
      if (found?.rawText?.includes(answer)) right++;
      else missed.push(`${sessionId}: "${asked}" recalled: ${found?.rawText?.replaceAll('\n', ' / ') ?? 'nothing'}`);
    }
    return { questions: questions.length, 'the right memory': right, ...spread(waits) };
  };
  const rows = { 'in a new chat': await ask('new-chat'), 'in an old, long chat': await ask(OLD_CHAT) };
  await embeddings.dispose();
  console.log('\nWhat the user has told in the last month');
  console.table(rows);
  for (const line of missed) console.log(line);
}

async function talk(): Promise<Question[]> {
  const chats = readChats(await textOf('chats.txt'));
  const lines = chats.flatMap(({ rawText }) => rawText.trim().split('\n'));
  const old = Array.from({ length: OLD_MESSAGES }, (_, index) => lines[index % lines.length] ?? '');
  await say(OLD_CHAT, old, Date.now() - 400 * DAY, DAY / 2);

  const questions: Question[] = [];
  const talks = (await textOf('talks.txt')).trim().split('\n\n');
  for (const [index, text] of talks.entries()) {
    const all = text.split('\n');
    const daysAgo = 30 - index * (29 / talks.length);
    const said = all
      .filter((line) => !line.startsWith('? '))
      .map((line, place) => `${place % 2 ? 'Veyra' : 'User'}: ${line}`);
    // What has no answer isn't remembered.
    if (said.length % 2) said.push('Veyra: I see.');
    await say(`talk-${index}`, said, Date.now() - daysAgo * DAY, MINUTE);
    for (const line of all.filter((one) => one.startsWith('? '))) {
      const [asked = '', answer = ''] = line.slice(2).split(' | ');
      questions.push({ asked, answer });
    }
  }
  return questions;
}

/** Each line begins with its speaker. */
async function say(sessionId: string, lines: readonly string[], from: number, pause: number): Promise<void> {
  const database = await Database.getInstance();
  const said = lines.map((line, index) => ({
    timestamp: Math.round(from + index * pause),
    message: line.slice(line.indexOf(': ') + 2),
    characterId: line.startsWith('User: ') ? 'user' : VEYRA.id,
  }));
  for (let start = 0; start < said.length; start += 2) {
    for (const message of said.slice(start, start + 2)) await database.insertChatHistory({ ...message, sessionId });
    await createNewMemoriesForSession(sessionId, DEFAULT_PERSONA, VEYRA);
  }
  await createNewMemoriesForSession(sessionId, DEFAULT_PERSONA, VEYRA, true);
}
