import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { inTurn } from '../utils/inTurn.ts';
import { sanitiseText } from './embeddings/sanitiseText.ts';

/** Vectors of raw texts, of summaries, and a third kind that only gets cleared. */
const LEVELS = ['l0', 'l1', 'l2'] as const;
export type VectorLevel = (typeof LEVELS)[number];

export interface TextEmbeddings {
  getEmbeddingsBge(text: string): Promise<Float32Array>;
}

const storeOf = (characterId: string, level: VectorLevel) => `${characterId}_${level}`;

/** A vector and its memory's mark change together: nobody forgets the memory between the two. */
export function vectorsInTurn<Result>(characterId: string | null, work: () => Promise<Result>): Promise<Result> {
  return inTurn(`vectors of ${characterId}`, work);
}

/** Adds the text's vector unless it is there. A text without a letter or digit has none. */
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
  // Also one that was there: whoever added it may have been stopped before saving.
  if (saveToDisk) await phone.Vvdb.saveToDisk(LTM_PATH, store);
}

const metadataOf = (text: string, memoryId: number) =>
  JSON.stringify({ text, conversationSummaryId: String(memoryId) });

/** Whether the text's vector is there, or it needs none. */
export async function hasVector(
  characterId: string,
  text: string | null,
  level: VectorLevel,
  memoryId: number,
): Promise<boolean> {
  const sanitised = sanitiseText(text ?? '');
  return !sanitised || phone.Vvdb.exists(LTM_PATH, storeOf(characterId, level), metadataOf(sanitised, memoryId));
}

/** The device reads them now, not at the first message. */
export async function readVectors(characterId: string): Promise<void> {
  for (const level of ['l1', 'l0'] as const) await phone.Vvdb.exists(LTM_PATH, storeOf(characterId, level), '{}');
}

/** The memories whose texts are nearest, the nearest first. */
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

/** All vectors of these memories, or those of one level. */
export async function deleteVectors(
  characterId: string,
  memoryIds: readonly number[],
  levels: readonly VectorLevel[] = LEVELS,
): Promise<void> {
  for (const level of levels) {
    for (const id of memoryIds) {
      const entries = JSON.stringify({ conversationSummaryId: String(id) });
      await phone.Vvdb.deleteEmbeddingsByMetadata(LTM_PATH, storeOf(characterId, level), entries);
    }
  }
  for (const level of levels) await phone.Vvdb.saveToDisk(LTM_PATH, storeOf(characterId, level));
}

export async function deleteAllVectors(characterId: string): Promise<void> {
  await Promise.all(LEVELS.map((level) => phone.files.delete(vectorFile(characterId, level))));
}

const vectorFile = (characterId: string, level: VectorLevel) => `${LTM_PATH}/${storeOf(characterId, level)}.vvdb`;
