import { phone } from '../../../../phone/ports/phone.ts';
import { Database } from '../../database/Database.ts';
import { isLorebook, pathOf, requireDocument } from '../documents.ts';
import { documentInTurn, vectorFileOf } from '../documentVectors.ts';
import { readEntries } from '../lorebook/parseSTLorebookJson.ts';
import { decodeText } from '../reading/decodeText.ts';
import { extractTextFromFileUri } from '../reading/extractTextFromFileUri.ts';
import { readWhole } from '../reading/readWhole.ts';
import { cutIntoChunks } from './cutIntoChunks.ts';
import { changeDocuments, freeFileName } from './documentFiles.ts';

export async function addDocumentFromUri(
  uri: string,
  fileName: string,
  onProgress?: (part: number) => void,
): Promise<number> {
  console.log('Adding reference document:', uri);
  if (isLorebook(fileName)) return addLorebookFile(uri, fileName);
  return addText(fileName, await extractTextFromFileUri(uri, onProgress));
}

/** Checks the entries first: an unreadable lorebook is refused while the user is adding it. */
async function addLorebookFile(uri: string, fileName: string): Promise<number> {
  const text = decodeText(await readWhole(uri));
  readEntries(JSON.parse(text));
  return changeDocuments(async (touch) => {
    const relativePath = await freeFileName(fileName.slice(0, -'.json'.length), fileName.slice(-'.json'.length));
    await touch(relativePath);
    await phone.files.writeText(pathOf({ relativePath }), text);
    const { REFERENCES } = await Database.getInstance();
    return REFERENCES.insertReferenceDocument(relativePath, fileName);
  });
}

function addText(name: string, text: string): Promise<number> {
  return changeDocuments(async (touch) => {
    const relativePath = await freeFileName(name, '.txt');
    await touch(relativePath);
    await phone.files.writeText(pathOf({ relativePath }), text);
    const { REFERENCES } = await Database.getInstance();
    return REFERENCES.insertWholeDocument(relativePath, name, cutIntoChunks(text));
  });
}

/** Sending the same document again reuses the stored one, with its vectors and summaries. */
export async function addDocumentFromText(name: string, text: string): Promise<number> {
  const { REFERENCES } = await Database.getInstance();
  for (const document of await REFERENCES.getAllReferenceDocs()) {
    if (document.originalFilename !== name) continue;
    const stored = await phone.files.readText(pathOf(document)).catch(() => null);
    if (stored === text) return document.id;
  }
  return addText(name, text);
}

/** Splits the stored text again. Vectors and summaries must be created again, too. */
export async function chunkDocument(referenceDocumentId: number): Promise<void> {
  const document = await requireDocument(referenceDocumentId);
  const text = await phone.files.readText(pathOf(document));
  await documentInTurn(referenceDocumentId, async () => {
    const { REFERENCES } = await Database.getInstance();
    await REFERENCES.replaceChunks(referenceDocumentId, cutIntoChunks(text));
    await phone.files.delete(pathOf({ relativePath: vectorFileOf(referenceDocumentId) }));
  });
}
