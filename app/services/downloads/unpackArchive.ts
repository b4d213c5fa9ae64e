import { NO_ANSWER } from '../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../phone/ports/phone.ts';
import type { PackedFolder } from '../../config/downloads.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { messageOf } from '../utils/errors.ts';
import {
  checkFile,
  type DownloadFile,
  discardArchive,
  type OnProgress,
  packedFolders,
  prepareArchive,
} from './downloadSources.ts';

/** Unpacks a downloaded archive into the folder of a mini-app. After an error the archive is deleted. */
export async function unpackArchive(
  name: string,
  target: string,
  folder = DOCUMENTS,
  onProgress?: OnProgress,
): Promise<void> {
  try {
    const packed = packedFolders(name, folder);
    for (const one of packed) await installFolder(one, target);
    const archive = packed.length ? undefined : await prepareArchive(name, folder, onProgress);
    if (archive) await phone.zip.unzip(archive, target);
  } catch (error) {
    if (messageOf(error) !== NO_ANSWER) await discardArchive(name, folder);
    throw error;
  }
}

/** The folder appears only when it is complete. */
async function installFolder(packed: PackedFolder & DownloadFile, target: string): Promise<void> {
  const { destination: archive, folder, files } = packed;
  await checkFile(packed);
  const unpacked = await phone.zip.unzip(archive, `${archive}.unpacked`);
  for (const file of files) {
    if (!(await phone.files.exists(`${unpacked}/${folder}/${file}`))) {
      throw new Error(t('{{folder}} was published without its file {{file}}.', { folder, file }));
    }
  }
  await phone.files.makeFolder(target);
  await phone.files.move(`${unpacked}/${folder}`, `${target}/${folder}`);
  await phone.files.delete(unpacked);
}
