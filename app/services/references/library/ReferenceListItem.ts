/*
 * Joins the document records of the database with the details of the files in the references
 * folder, giving the rows of a list. Both are read side by side and matched by `relativePath` and
 * file name. A failed folder listing counts as an empty one, so the documents are still listed
 * then. Quality comes from the record alone.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { REFERENCES_APP_PATH } from '../../../config/folders.ts';
import { Database } from '../../database/Database.ts';
import type { ProcessedReferenceDocument } from '../../database/DBReferenceService.ts';
import { messageOf } from '../../utils/errors.ts';

export interface ReferenceListItem extends ProcessedReferenceDocument {
  /** Bytes of the stored text, and when that was written. */
  size: number;
  date: number;
}

export type Quality = 'poor' | 'basic' | 'good';

/** How well characters can use a document. */
export function qualityOf({ embeddingsCreated, summary }: ProcessedReferenceDocument): Quality {
  // Missing vectors outweigh a summary: a document with a summary but without vectors is still
  // 'poor'.
  if (!embeddingsCreated) return 'poor';
  return summary ? 'good' : 'basic';
}

export async function listReferences(): Promise<ReferenceListItem[]> {
  const { REFERENCES } = await Database.getInstance();
  const [documents, files] = await Promise.all([REFERENCES.getAllProcessedReferenceDocs(), listFiles()]);
  // Taken once, so that rows without a file share the same date.
  const now = Date.now();
  return documents.map((document) => {
    const file = files.get(document.relativePath);
    if (!file) console.warn('error getting file stats: no file', document.relativePath);
    return { ...document, size: file?.size ?? 0, date: file?.modified ?? now };
  });
}

async function listFiles() {
  const files = await phone.files.list(REFERENCES_APP_PATH).catch((error) => {
    console.warn('error getting file stats:', messageOf(error));
    return [];
  });
  return new Map(files.map((file) => [file.name, file]));
}
