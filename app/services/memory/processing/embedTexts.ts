/*
 * Turns the raw texts and summaries of memories into vectors and marks each memory whose vector is
 * stored. The exported functions choose the memories, a `TextKind` ties together the field, the
 * vector level and the mark, and `embed` runs the same loop for both kinds. The pass that goes
 * through carries the budget and the failures, so raw texts and summaries of one pass draw on the
 * same budget.
 */
import type { ResultSet } from '../../../../phone/ports/database.ts';
import { Database } from '../../database/Database.ts';
import type { DBMemoryService, Memory } from '../../database/DBMemoryService.ts';
import { EmbeddingsOnDemand } from '../embeddings/EmbeddingsOnDemand.ts';
import {
  createTextEmbeddings,
  deleteVectors,
  type TextEmbeddings,
  type VectorLevel,
  vectorsInTurn,
} from '../memoryVectors.ts';
import { newPass, type Pass } from './Pass.ts';
import { Reporter } from './Reporter.ts';

/** Limit while a chat is open, so that it isn't slowed down. */
const MAXIMUM_IN_CHAT = 20;

interface TextKind {
  title: string;
  level: VectorLevel;
  field: 'rawText' | 'summary';
  /**
   * Takes the embedded text along with the id. A result without affected rows tells `embed` to
   * drop the vector again.
   */
  mark(id: number, text: string): Promise<ResultSet[]>;
}

export async function embedRawTexts(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // Comes before the query, because `embed` leaves out memories without a raw text, even for their
  // summaries.
  await MEMORY.fillRawTexts();
  await embed(pass, embeddings, await MEMORY.findMemoriesWithoutRawTextEmbeddings(), rawTexts(MEMORY));
}

/** Creates vectors for new memories at once, so that the next chat can recall them. The next pass creates the rest. */
export async function embedNewMemories(characterId: string): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // Not the chat's own embeddings: it may be closed meanwhile.
  const embeddings = new EmbeddingsOnDemand();
  // One budget covers both calls of `embed`: after 15 raw texts, at most 5 summaries get vectors.
  const pass = newPass(false, undefined, MAXIMUM_IN_CHAT);
  try {
    const memories = await MEMORY.findNewestWithoutVector(characterId, 'RawText', MAXIMUM_IN_CHAT);
    await embed(pass, embeddings, memories, rawTexts(MEMORY));
    const summarised = await MEMORY.findNewestWithoutVector(characterId, 'Summary', MAXIMUM_IN_CHAT);
    await embed(pass, embeddings, summarised, summaries(MEMORY));
  } finally {
    await embeddings.dispose();
  }
}

const rawTexts = (MEMORY: DBMemoryService): TextKind => ({
  title: 'Creating raw text embeddings... ',
  level: 'l0',
  field: 'rawText',
  mark: (id, text) => MEMORY.markRawTextEmbedded(id, text),
});

export async function embedSummaries(pass: Pass, embeddings: TextEmbeddings): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  await embed(pass, embeddings, await MEMORY.findMemoriesWithoutSummaryEmbeddings(), summaries(MEMORY));
}

const summaries = (MEMORY: DBMemoryService): TextKind => ({
  title: 'Creating summary text embeddings... ',
  level: 'l1',
  field: 'summary',
  mark: (id, text) => MEMORY.markSummaryEmbedded(id, text),
});

async function embed(
  pass: Pass,
  embeddings: TextEmbeddings,
  memories: readonly Memory[],
  { title, level, field, mark }: TextKind,
): Promise<void> {
  const reporter = new Reporter(pass.progress);
  const open = memories.filter((memory) => memory[field] && memory.rawText && memory.characterId);
  for (const [index, { id, characterId, [field]: text }] of open.entries()) {
    if (pass.budget <= 0 || !pass.mayContinue()) return;
    if (!text || !characterId) continue;
    // Spent before the attempt, so a memory that fails or is skipped uses up one, too.
    pass.budget--;
    await reporter.report(title, index + 1, open.length, index);
    const embedOne = async () => {
      // The vector comes before the mark. After an interruption between the two, the memory is
      // still unmarked and gets its vector in a later pass.
      await createTextEmbeddings(embeddings, characterId, text, level, id);
      const [marked] = await mark(id, text);
      // The memory was changed or deleted meanwhile, so the vector is out of date.
      if (!marked?.rowsAffected) await deleteVectors(characterId, [id], [level]);
    };
    const inTurn = () => vectorsInTurn(characterId, embedOne);
    // Failures count by character: one with a damaged file is skipped after 20 of them, while the
    // others go on.
    await pass.failures.attempt(`The ${field} of memory ${id}`, inTurn, characterId);
  }
}
