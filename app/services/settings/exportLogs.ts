import { phone } from '../../../phone/ports/phone.ts';
import { LOGS_PATH, TEMPORARY } from '../../config/folders.ts';
import { ask, tell } from '../utils/alerts.ts';
import { saveToChosenFolder } from '../utils/savedFiles.ts';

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
  offer(archive, name).catch(console.error);
}

async function offer(archive: string, name: string): Promise<void> {
  const choice = await ask('Logs saved successfully', 'Choose where to save your logs', [
    { text: 'Share' },
    { text: 'Save' },
    { text: 'Done', style: 'cancel' },
  ]);
  if (choice === 0) {
    await phone.share
      .open({ path: archive })
      .catch((error) => tell('Error', 'Failed to share log file: {{error}}', { error }));
  } else {
    if (choice === 1) await saveToChosenFolder(archive, name, 'Backup file saved successfully!', true);
    await phone.files.delete(archive);
  }
}
