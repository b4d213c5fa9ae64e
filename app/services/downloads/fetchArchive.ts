import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { archiveFiles, makeFoldersFor } from './downloadSources.ts';

const PROGRESS_EVERY_MS = 500;

/** Downloads the files of an archive into the temporary folder, one after another. Skips existing files. */
export async function fetchArchive(
  name: string,
  onProgress: (done: number, total: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  const files = archiveFiles(name, TEMPORARY);
  await makeFoldersFor(files);
  let before = 0;
  for (const { url, destination } of files) {
    if (!(await phone.files.exists(destination))) {
      await phone.http.download(url, destination, {
        every: PROGRESS_EVERY_MS,
        signal,
        onProgress: (written, total) => onProgress(before + written, before + total),
      });
    }
    before += (await phone.files.stat(destination)).size;
  }
}
