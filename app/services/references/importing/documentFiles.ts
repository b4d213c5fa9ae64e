import { phone } from '../../../../phone/ports/phone.ts';
import { REFERENCES_APP_PATH } from '../../../config/folders.ts';
import { Database } from '../../database/Database.ts';
import { messageOf } from '../../utils/errors.ts';
import { inTurn } from '../../utils/inTurn.ts';
import { vectorFileOf } from '../vectors.ts';

/** Files of a change that may have been stopped midway. They belong to this machine's folder, not to a backup. */
const UNSETTLED = 'unsettled-document-files';
/** In bytes, with room for an ending and a number. A file system takes 255. */
const LONGEST_NAME = 200;

/**
 * Adds or deletes documents. Of the files named, only those stay afterwards that a document still names: also when the
 * work fails, and when the app is killed, as soon as documents change again.
 */
export function changeDocuments<Result>(work: (touch: (...files: string[]) => Promise<void>) => Promise<Result>) {
  return inTurn('documents', async () => {
    await phone.files.makeFolder(REFERENCES_APP_PATH);
    const touched: string[] = JSON.parse((await phone.store.get(UNSETTLED)) ?? '[]');
    await settle(touched.splice(0));
    try {
      return await work(async (...files) => {
        touched.push(...files);
        await phone.store.set(UNSETTLED, JSON.stringify(touched)).catch(console.warn);
      });
    } finally {
      await settle(touched).catch((error) => console.error('Document files were not cleaned up:', messageOf(error)));
    }
  });
}

/** A full disk takes no notes, and must not keep anybody from deleting. */
async function settle(files: string[]): Promise<void> {
  if (!files.length) return;
  const { REFERENCES } = await Database.getInstance();
  const documents = await REFERENCES.getAllReferenceDocs();
  const named = new Set(documents.flatMap(({ id, relativePath }) => [relativePath, vectorFileOf(id)]));
  for (const file of files) if (!named.has(file)) await phone.files.delete(`${REFERENCES_APP_PATH}/${file}`);
  await phone.store.remove(UNSETTLED).catch(console.warn);
}

/** A plain name in the references folder that no other file has; letter case makes no difference to some disks. */
export async function freeFileName(shownName: string, ending: string): Promise<string> {
  const taken = new Set((await phone.files.list(REFERENCES_APP_PATH)).map(({ name }) => name.toLowerCase()));
  const stem = plainStem(shownName);
  for (let number = 1; ; number++) {
    const name = `${stem}${number === 1 ? '' : ` (${number})`}${ending}`;
    if (!taken.has(name.toLowerCase())) return name;
  }
}

function plainStem(name: string): string {
  const plain = name.replace(/[\p{Cc}/\\:*?"<>|]/gu, '_');
  const bytes = new TextEncoder().encode(plain);
  // A letter that is cut in two leaves a mark of its own.
  return bytes.length > LONGEST_NAME
    ? new TextDecoder().decode(bytes.subarray(0, LONGEST_NAME)).replace(/\uFFFD$/, '')
    : plain;
}
