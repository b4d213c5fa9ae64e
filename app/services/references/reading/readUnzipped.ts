import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { CACHES } from '../../../config/folders.ts';
import { MAX_UNPACKED_BYTES } from '../../utils/files.ts';

const UNZIPPED = 'temp_epub_';

/** Unzips a document into a temporary folder for `read`. */
export function readUnzipped<Result>(path: string, read: (folder: string) => Promise<Result>): Promise<Result> {
  return inTurn('unzipped document', async () => {
    try {
      await deleteUnzipped();
      const folder = `${CACHES}/${UNZIPPED}${Date.now()}`;
      await phone.zip.unzip(path, folder, undefined, MAX_UNPACKED_BYTES);
      return await read(folder);
    } finally {
      await deleteUnzipped();
    }
  });
}

/** Also deletes folders that remained when the app was killed. */
async function deleteUnzipped(): Promise<void> {
  const left = (await phone.files.list(CACHES)).filter(({ name }) => name.startsWith(UNZIPPED));
  for (const { path } of left) await phone.files.delete(path);
}
