/*
 * Stores invented chats as memories of their characters, then checks which summaries come back for
 * related messages and for small talk. The chats have to be stored and processed before the first
 * question. The questions share one embedding service, but each gets a new memory service for its
 * character. The collected answers are then counted and printed in two rows.
 */
import { BgeM3EmbeddingService } from '../../../app/services/memory/BgeM3EmbeddingService.ts';
import { LongTermMemoryService } from '../../../app/services/memory/LongTermMemoryService.ts';
import { type InventedChat, readChats } from './readChats.ts';
import { spread } from './spread.ts';
import { textOf } from './textOf.ts';

const DAY = 86_400_000;

/**
 * One message with what it brought to mind.
 */
interface Recalled {
  message: string;
  /** The summary that should be recalled; none for small talk. */
  wanted?: string;
  /**
   * Summaries of all recalled memories, empty if there were none.
   */
  found: string[];
  ms: number;
}

/**
 * Characters remember a hundred short chats. Weeks later, in new chats, the user says something that relates to one of them,
 * or makes small talk, for which nothing should be recalled.
 */
export async function findTheRight(): Promise<void> {
  const chats = readChats(await textOf('chats.txt'));
  // Keeps the chats in file order, a day apart. With 100 chats, the first is 101 days old and the
  // last 2 days.
  for (const [index, chat] of chats.entries()) await remember(chat, Date.now() - (chats.length - index + 1) * DAY);
  await LongTermMemoryService.runMemoryProcess(false, undefined, Number.POSITIVE_INFINITY);

  const embeddings = await BgeM3EmbeddingService.createInstance();
  const say = async (character: string, message: string, wanted?: string): Promise<Recalled> => {
    const memories = await LongTermMemoryService.createInstance(character, embeddings);
    // The clock starts after the memory service is created, so its creation isn't part of the
    // measured time.
    const began = performance.now();
    const found = (await memories.recall(message, character)) ?? [];
    const ms = performance.now() - began;
    return { message, found: found.map(({ summary }) => summary ?? ''), ms, ...(wanted && { wanted }) };
  };
  const answers: Recalled[] = [];
  // Chats without a later message are not asked about, but they remain in memory as possible wrong
  // answers.
  for (const { character, later, summary } of chats) if (later) answers.push(await say(character, later, summary));
  const smallTalk: Recalled[] = [];
  for (const message of (await textOf('smallTalk.txt')).trim().split('\n')) {
    // Small talk goes to each distinct character once, so 10 lines and 5 characters give 50
    // messages.
    for (const character of new Set(chats.map((chat) => chat.character))) smallTalk.push(await say(character, message));
  }
  await embeddings.dispose();
  report(answers, smallTalk, chats.length);
}

async function remember({ character, rawText, summary }: InventedChat, time: number): Promise<void> {
  // The summary comes from the text file. Both embedding flags start as false, and the memory
  // process runs after all chats are stored.
  await LongTermMemoryService.remember({
    id: 0,
    sessionId: `chat-${time}`,
    minTimestamp: time,
    maxTimestamp: time + 1,
    summary,
    knowledgeGraphJSON: null,
    characterId: character,
    frequency: 0,
    rawText,
    rawTextEmbeddingsCreated: false,
    summaryEmbeddingsCreated: false,
  });
}

function report(answers: Recalled[], smallTalk: Recalled[], memories: number): void {
  // The wanted summary may be anywhere among the recalled ones, so additional memories don't make
  // an answer wrong.
  const isRight = ({ found, wanted = '' }: Recalled) => found.includes(wanted);
  // Each message with an answer counts as exactly one of right, useless or nothing, so these three
  // columns add up to the number of messages.
  const isUseless = (recalled: Recalled) => recalled.found.length > 0 && !isRight(recalled);
  const row = (said: Recalled[]) => ({
    messages: said.length,
    'the right one': said.filter(isRight).length,
    'something useless': said.filter(isUseless).length,
    nothing: said.filter(({ found }) => !found.length).length,
    ...spread(said.map(({ ms }) => ms)),
  });
  console.log(`\nWhat comes to mind, of ${memories} memories`);
  console.table({ 'with an answer': row(answers), 'small talk': row(smallTalk) });
  for (const { message, found } of answers.filter(isUseless)) console.log(`"${message}" recalled: ${found.join(' ')}`);
}
