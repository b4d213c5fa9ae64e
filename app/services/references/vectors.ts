import { phone } from '../../../phone/ports/phone.ts';
import { REFERENCES_APP_PATH } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import type { TextEmbeddings } from '../memory/vectors.ts';
import { inTurn } from '../utils/inTurn.ts';

const SAVED_AT_ONCE = 20;

/** The vectors of one document, each with the text and the chunk that it stands for. */
const storeOf = (documentId: number) => String(documentId);

export const vectorFileOf = (documentId: number) => `${storeOf(documentId)}.vvdb`;

const metadataOf = (chunkId: number, text: string) => JSON.stringify({ chunkId: String(chunkId), text });

/** A document and its vectors change together: nobody deletes it between the two. */
export function documentInTurn<Result>(documentId: number, work: () => Promise<Result>): Promise<Result> {
  return inTurn(`document ${documentId}`, work);
}

/** The device reads them now, not at the first message. */
export async function readVectors(documentId: number): Promise<void> {
  await phone.Vvdb.exists(REFERENCES_APP_PATH, storeOf(documentId), '{}');
}

/** The document's chunks whose texts are nearest, the nearest first. */
export function findSimilarChunks(documentId: number, vector: Float32Array, count: number) {
  return phone.Vvdb.queryTopNSimilar(REFERENCES_APP_PATH, storeOf(documentId), vector, count);
}

interface Embedded {
  chunkId: number;
  text: string;
  whenStored?: () => Promise<void>;
}

/**
 * Gives chunks their texts with their vectors. A text counts as embedded once its vector is on disk: whoever is stopped
 * before that makes the same again.
 */
export class EmbeddedTexts {
  private waiting: Embedded[] = [];

  constructor(
    private readonly documentId: number,
    private readonly embeddings: TextEmbeddings,
  ) {}

  /** False once the document is gone. */
  async add(chunkId: number, text: string, whenStored?: () => Promise<void>): Promise<boolean> {
    const store = storeOf(this.documentId);
    const metadata = metadataOf(chunkId, text);
    if (!(await phone.Vvdb.exists(REFERENCES_APP_PATH, store, metadata))) {
      const vector = await this.embeddings.getEmbeddingsBge(text);
      await phone.Vvdb.saveEmbeddings(REFERENCES_APP_PATH, store, vector, metadata);
    }
    this.waiting.push({ chunkId, text, whenStored });
    return this.waiting.length < SAVED_AT_ONCE || this.store();
  }

  /** False once the document is gone. */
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

/** The chunk says something else from now on. */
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
