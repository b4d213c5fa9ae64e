import { phone } from '../../../phone/ports/phone.ts';
import { LOGS_PATH, TEMPORARY } from '../../config/folders.ts';
import { shareOrSaveFile } from '../utils/savedFiles.ts';

/** Packs the logs of crashes and engines. The user then shares or saves them. */
export async function exportLogs(): Promise<void> {
  const name = `logs_${Date.now()}.zip`;
  const archive = `${TEMPORARY}/${name}`;
  await phone.awake.hold('logs');
  try {
    await phone.files.delete(archive);
    await phone.zip.zip(LOGS_PATH, archive);
  } finally {
    phone.awake.release('logs').catch(console.error);
  }
  shareOrSaveFile(archive, name, true).catch(console.error);
}
