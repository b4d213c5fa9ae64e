import { NO_ANSWER } from '../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { APP_DATA_URL_BASE } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { archiveExists, assembleParts, discardArchive, prepareArchive } from '../downloads/downloadSources.ts';
import { translateError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { modelFolder, SD_FOLDER } from './imageModelFolder.ts';
import { archiveOfModel } from './modelSources.ts';

/** Installs a downloaded model. If it was interrupted, it can be called again. */
export async function installModel(id: string): Promise<void> {
  const archive = archiveOfModel(id);
  const folder = modelFolder(id);
  if (!(await archiveExists(archive))) {
    if (await phone.files.exists(folder)) return;
    const zip = `${DOCUMENTS}/${archive}.zip`;
    throw new Error(
      t('Downloaded file not found: {{file}}; This may be a temporary issue, please try downloading again.', {
        file: zip,
      }),
    );
  }
  try {
    await phone.files.delete(folder);
    if (APP_DATA_URL_BASE) await phone.zip.unzip((await prepareArchive(archive)) as string, folder);
    else {
      await phone.files.makeFolder(SD_FOLDER);
      // Moved directly, because zipping and unzipping gigabytes would take minutes.
      await phone.files.move(await assembleParts(archive), folder);
    }
  } catch (error) {
    if (messageOf(error) === NO_ANSWER) throw error;
    await discardArchive(archive);
    throw new Error(t('Error extracting model: {{error}}', { error: translateError(error) }));
  }
  await discardArchive(archive);
}
