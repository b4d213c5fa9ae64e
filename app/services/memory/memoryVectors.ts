import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { sanitiseText } from './embeddings/sanitiseText.ts';

/** Stores for raw texts and summaries. The third one is only cleared. */
const LEVELS = ['l0', 'l1', 'l2'] as const;
export type VectorLevel = (typeof LEVELS)[number];

export interface TextEmbeddings {
  getEmbeddingsBge(text: string): Promise<Float32Array>;
}

const storeOf = (characterId: string, level: VectorLevel) => `${characterId}_${level}`;

/** Runs changes of a character's vectors and memories one after the other. */
export function vectorsInTurn<Result>(characterId: string | null, work: () => Promise<Result>): Promise<Result> {
  return inTurn(`vectors of ${characterId}`, work);
}

/** Stores the vector of a text if it is missing. A text without letters and digits has none. */
export async function createTextEmbeddings(
  embeddings: TextEmbeddings,
  characterId: string,
  text: string,
  level: VectorLevel,
  memoryId: number,
  saveToDisk = true,
): Promise<void> {
  const sanitised = sanitiseText(text);
  if (!sanitised) return;
  const store = storeOf(characterId, level);
  const metadata = metadataOf(sanitised, memoryId);
  if (!(await phone.Vvdb.exists(LTM_PATH, store, metadata))) {
    await phone.Vvdb.saveEmbeddings(LTM_PATH, store, await embeddings.getEmbeddingsBge(sanitised), metadata);
  }
  // Also if the vector exists: it may not have been saved to disk.
  if (saveToDisk) await phone.Vvdb.saveToDisk(LTM_PATH, store);
}

const metadataOf = (text: string, memoryId: number) =>
  JSON.stringify({ text, conversationSummaryId: String(memoryId) });

/** Whether the text has its vector, or needs none. */
export async function hasVector(
  characterId: string,
  text: string | null,
  level: VectorLevel,
  memoryId: number,
): Promise<boolean> {
  const sanitised = sanitiseText(text ?? '');
  return !sanitised || phone.Vvdb.exists(LTM_PATH, storeOf(characterId, level), metadataOf(sanitised, memoryId));
}

/** Loads the vectors before the first message. */
export async function readVectors(characterId: string): Promise<void> {
  for (const level of ['l1', 'l0'] as const) await phone.Vvdb.exists(LTM_PATH, storeOf(characterId, level), '{}');
}

/** The most similar memories, best first. */
export async function findSimilar(
  embeddings: TextEmbeddings,
  characterId: string,
  text: string,
  level: VectorLevel,
  count: number,
) {
  const vector = await embeddings.getEmbeddingsBge(text);
  return phone.Vvdb.queryTopNSimilar(LTM_PATH, storeOf(characterId, level), vector, count);
}

/** How similar the text is to each of these memories: ids and scores. Those without a vector are left out. */
export async function compareWith(
  embeddings: TextEmbeddings,
  characterId: string,
  text: string,
  level: VectorLevel,
  memoryIds: readonly number[],
): Promise<[memoryId: number, score: number][]> {
  const vector = await embeddings.getEmbeddingsBge(text);
  const among = { property: 'conversationSummaryId', values: memoryIds.map(String) };
  const store = storeOf(characterId, level);
  const found = await phone.Vvdb.queryTopNSimilar(LTM_PATH, store, vector, memoryIds.length, among);
  return found.map(({ score, embedding }) => [Number(embedding.metadata.conversationSummaryId), score]);
}

/** Deletes all vectors of these memories, or those of some levels. */
export async function deleteVectors(
  characterId: string,
  memoryIds: readonly number[],
  levels: readonly VectorLevel[] = LEVELS,
): Promise<void> {
  for (const level of levels) {
    const store = storeOf(characterId, level);
    const deleted = memoryIds.map((id) => {
      const entries = JSON.stringify({ conversationSummaryId: String(id) });
      return phone.Vvdb.deleteEmbeddingsByMetadata(LTM_PATH, store, entries);
    });
    await Promise.all(deleted);
    await phone.Vvdb.saveToDisk(LTM_PATH, store);
  }
}

export async function deleteAllVectors(characterId: string): Promise<void> {
  await Promise.all(LEVELS.map((level) => phone.files.delete(vectorFile(characterId, level))));
}

const vectorFile = (characterId: string, level: VectorLevel) => `${LTM_PATH}/${storeOf(characterId, level)}.vvdb`;
