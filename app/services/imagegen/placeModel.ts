import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { APP_DATA_URL_BASE } from '../../config/services.ts';
import { NO_ANSWER } from '../downloads/downloadLinks.ts';
import { discardArchive, gatherParts, isArchiveLeft, prepareArchive } from '../downloads/downloadSources.ts';
import { messageOf } from '../utils/errors.ts';
import { modelFolder, SD_FOLDER } from './modelFolder.ts';
import { archiveOfModel } from './modelSources.ts';

/** Puts a downloaded model in its place, whole or not at all. Whoever was interrupted calls it again. */
export async function placeModel(id: string): Promise<void> {
  const archive = archiveOfModel(id);
  const folder = modelFolder(id);
  if (!(await isArchiveLeft(archive))) {
    if (await phone.files.exists(folder)) return;
    const zip = `${DOCUMENTS}/${archive}.zip`;
    throw new Error(`Downloaded file not found: ${zip}; This may be a temporary issue, please try downloading again.`);
  }
  try {
    await phone.files.delete(folder);
    if (APP_DATA_URL_BASE) await phone.zip.unzip((await prepareArchive(archive)) as string, folder);
    else {
      await phone.files.makeFolder(SD_FOLDER);
      // As it is: packing and unpacking gigabytes would take minutes.
      await phone.files.move(await gatherParts(archive), folder);
    }
  } catch (error) {
    if (messageOf(error) === NO_ANSWER) throw error;
    await discardArchive(archive);
    throw new Error(`Error extracting model: ${messageOf(error)}`);
  }
  await discardArchive(archive);
}
