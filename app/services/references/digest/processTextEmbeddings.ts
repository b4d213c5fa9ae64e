import { Database } from '../../database/Database.ts';
import type { TextEmbeddings } from '../../memory/memoryVectors.ts';
import { Reporter } from '../../memory/processing/Reporter.ts';
import type { Progress } from '../../subsystems.ts';
import { requireDocument } from '../documents.ts';
import { EmbeddedTexts } from '../documentVectors.ts';

export async function processTextEmbeddings(
  referenceDocumentId: number,
  embeddingService: TextEmbeddings,
  progress?: Progress,
): Promise<boolean> {
  await requireDocument(referenceDocumentId);
  const { REFERENCES } = await Database.getInstance();
  const chunks = await REFERENCES.findAllChunksWithoutEmbeddingsByReferenceId(referenceDocumentId);
  const reporter = new Reporter(progress);
  const texts = new EmbeddedTexts(referenceDocumentId, embeddingService);
  try {
    for (const [index, { id, content }] of chunks.entries()) {
      if (!content) continue;
      const isWanted = await reporter.report('Generating embeddings... ', index + 1, chunks.length);
      if (!isWanted || !(await texts.add(id, content))) return false;
    }
  } finally {
    await texts.store();
  }
  return true;
}
