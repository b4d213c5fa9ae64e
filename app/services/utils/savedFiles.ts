import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { ask } from './alerts.ts';

const SHARE = 0;
const SAVE = 1;

/**
 * Asks whether to share the file with another app or to save it in a folder. `isTemporary`: it is deleted after "Save"
 * and "Cancel"; another app may read a shared file later. `warning` is added to the question.
 */
export async function shareOrSaveFile(
  path: string,
  fileName: string,
  isTemporary = false,
  warning = '',
): Promise<void> {
  const choice = await ask(
    'Your file is ready',
    [t('Choose where to save your file or share it with other apps.'), t(warning)].filter(Boolean).join('\n\n'),
    [{ text: 'Share' }, { text: 'Save' }, { text: 'Cancel', style: 'cancel' }],
  );
  if (choice === SHARE) await shareFile(path);
  if (choice === SAVE) await saveToChosenFolder(path, fileName, 'File saved successfully!', true);
  if (!isTemporary || choice < SAVE) return;
  await phone.files.delete(path).catch((error) => console.error('Failed to delete file after saving:', error));
}

/** Saves a copy in a folder that the user chooses, and tells them the result. */
export async function copyLargeFile(path: string, fileName: string): Promise<void> {
  await saveToChosenFolder(path, fileName, 'Backup file saved successfully!', false);
}

/** Shares a file with another app. */
export async function shareFile(path: string): Promise<void> {
  try {
    await phone.share.open({ path });
  } catch (error) {
    await ask('Error', 'Failed to share file: {{error}}', undefined, { pieces: { error } });
  }
}

/** `explain` adds the reason to the message after an error. */
export async function saveToChosenFolder(
  path: string,
  fileName: string,
  success: string,
  explain: boolean,
): Promise<void> {
  try {
    const { granted, uri } = await phone.documents.requestFolder();
    if (!granted) {
      await ask('Permission denied', 'Please grant permission to save files');
      return;
    }
    const target = await phone.documents.createFile(uri, fileName, 'application/octet-stream');
    await phone.VeyraNativeUtils.copyFile(fileAddress(path), target);
    await ask('Success', success);
  } catch (error) {
    console.error('Error during file copy:', error);
    const failure = 'Failed to save file in selected location';
    await ask('Error', explain ? `${failure}: {{error}}` : failure, undefined, { pieces: { error } });
  }
}

function fileAddress(path: string): string {
  return path.startsWith('file://') ? path : `file://${path}`;
}
