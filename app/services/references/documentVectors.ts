import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { REFERENCES_APP_PATH } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import type { TextEmbeddings } from '../memory/memoryVectors.ts';

const BATCH_SIZE = 20;

/** Name of the store with the vectors of a document. */
const storeOf = (documentId: number) => String(documentId);

export const vectorFileOf = (documentId: number) => `${storeOf(documentId)}.vvdb`;

const metadataOf = (chunkId: number, text: string) => JSON.stringify({ chunkId: String(chunkId), text });

/** Runs changes of one document and its vectors one after the other. */
export function documentInTurn<Result>(documentId: number, work: () => Promise<Result>): Promise<Result> {
  return inTurn(`document ${documentId}`, work);
}

/** If a damaged file has lost vectors, the document is marked as not processed. */
export function findLostVectors(documentId: number): Promise<void> {
  return documentInTurn(documentId, async () => {
    const { REFERENCES } = await Database.getInstance();
    for (const { id, content } of await REFERENCES.findEndsOfVectors(documentId)) {
      const metadata = metadataOf(id, content ?? '');
      if (await phone.Vvdb.exists(REFERENCES_APP_PATH, storeOf(documentId), metadata)) continue;
      await REFERENCES.unmarkVectors(documentId);
      return;
    }
  });
}

/** How similar these chunks of a document are to a text, by their ids. Those without a vector are left out. */
export async function compareChunks(
  documentId: number,
  vector: Float32Array,
  chunkIds: readonly string[],
): Promise<Map<unknown, number>> {
  const among = { property: 'chunkId', values: chunkIds };
  const store = storeOf(documentId);
  const found = await phone.Vvdb.queryTopNSimilar(REFERENCES_APP_PATH, store, vector, chunkIds.length, among);
  return new Map(found.map(({ score, embedding }) => [embedding.metadata.chunkId, score]));
}

interface Embedded {
  chunkId: number;
  text: string;
  whenStored?: () => Promise<void>;
}

/**
 * Stores texts of chunks with their vectors. A chunk is marked only when its vector is on disk, so an interrupted run
 * can be repeated.
 */
export class EmbeddedTexts {
  private waiting: Embedded[] = [];

  constructor(
    private readonly documentId: number,
    private readonly embeddings: TextEmbeddings,
  ) {}

  /** False when the document has been deleted. */
  async add(chunkId: number, text: string, whenStored?: () => Promise<void>): Promise<boolean> {
    const store = storeOf(this.documentId);
    const metadata = metadataOf(chunkId, text);
    if (!(await phone.Vvdb.exists(REFERENCES_APP_PATH, store, metadata))) {
      const vector = await this.embeddings.getEmbeddingsBge(text);
      await phone.Vvdb.saveEmbeddings(REFERENCES_APP_PATH, store, vector, metadata);
    }
    this.waiting.push({ chunkId, text, whenStored });
    return this.waiting.length < BATCH_SIZE || this.store();
  }

  /** False when the document has been deleted. */
  store(): Promise<boolean> {
    const stored = this.waiting.splice(0);
    return documentInTurn(this.documentId, async () => {
      const { REFERENCES } = await Database.getInstance();
      if (!(await REFERENCES.findReferenceById(this.documentId))) return false;
      if (stored.length) await phone.Vvdb.saveToDisk(REFERENCES_APP_PATH, storeOf(this.documentId));
      for (const { chunkId, text, whenStored } of stored) {
        await REFERENCES.updateReferenceChunkContentById(chunkId, text, true);
        await whenStored?.();
      }
      return true;
    });
  }
}

/** Replaces the text of a chunk and its vector. */
export async function replaceText(
  embeddings: TextEmbeddings,
  documentId: number,
  chunk: { id: number; content: string | null },
  text: string,
): Promise<void> {
  const before = metadataOf(chunk.id, chunk.content ?? '');
  await phone.Vvdb.deleteEmbeddingsByMetadata(REFERENCES_APP_PATH, storeOf(documentId), before);
  const texts = new EmbeddedTexts(documentId, embeddings);
  await texts.add(chunk.id, text);
  await texts.store();
}
