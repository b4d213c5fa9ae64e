import { phone } from '../../../../phone/ports/phone.ts';
import { CACHES } from '../../../config/folders.ts';
import { inTurn } from '../../utils/inTurn.ts';

const UNZIPPED = 'temp_epub_';
/** Bytes of all members. A small archive may fill any disk. */
const LARGEST = 1 << 30;

/** Unzips a document into a folder for as long as `read` takes. */
export function readUnzipped<Result>(path: string, read: (folder: string) => Promise<Result>): Promise<Result> {
  return inTurn('unzipped document', async () => {
    try {
      await deleteUnzipped();
      const folder = `${CACHES}/${UNZIPPED}${Date.now()}`;
      await phone.zip.unzip(path, folder, undefined, LARGEST);
      return await read(folder);
    } finally {
      await deleteUnzipped();
    }
  });
}

/** Also what is left of a run that was killed. */
async function deleteUnzipped(): Promise<void> {
  const left = (await phone.files.list(CACHES)).filter(({ name }) => name.startsWith(UNZIPPED));
  for (const { path } of left) await phone.files.delete(path);
}
