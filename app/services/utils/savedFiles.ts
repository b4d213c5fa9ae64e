import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from './errors.ts';

const SHARE = 0;
const SAVE = 1;

/** Lets the user hand a file to another app or save it to a folder of their choice, after a word of warning. */
export async function shareOrSaveFile(
  path: string,
  fileName: string,
  deleteAfterSave = false,
  warning = '',
): Promise<void> {
  const choice = await phone.alerts.show(
    'File saved successfully',
    `Choose where to save your file or share it with other apps.${warning && `\n\n${warning}`}`,
    [{ text: 'Share' }, { text: 'Save' }, { text: 'Done', style: 'cancel' }],
  );
  if (choice === SHARE) await shareFile(path);
  if (choice !== SAVE) return;
  await saveToChosenFolder(path, fileName, 'File saved successfully!', true);
  if (!deleteAfterSave) return;
  await phone.files.delete(path).catch((error) => console.error('Failed to delete file after saving:', error));
}

/** Saves a copy of a file to a folder that the user chooses, and says how that went. */
export async function copyLargeFile(path: string, fileName: string): Promise<void> {
  await saveToChosenFolder(path, fileName, 'Backup file saved successfully!', false);
}

/** Hands a file to another app. */
export async function shareFile(path: string): Promise<void> {
  try {
    await phone.share.open({ path });
  } catch (error) {
    await phone.alerts.show('Error', `Failed to share file: ${messageOf(error)}`);
  }
}

/** With `explain` a failure is told in full. */
export async function saveToChosenFolder(
  path: string,
  fileName: string,
  success: string,
  explain: boolean,
): Promise<void> {
  try {
    const { granted, uri } = await phone.documents.requestFolder();
    if (!granted) {
      await phone.alerts.show('Permission denied', 'Please grant permission to save files');
      return;
    }
    const target = await phone.documents.createFile(uri, fileName, 'application/octet-stream');
    await phone.VeyraNativeUtils.copyFile(fileAddress(path), target);
    await phone.alerts.show('Success', success);
  } catch (error) {
    console.error('Error during file copy:', error);
    const details = explain ? `: ${messageOf(error)}` : '';
    await phone.alerts.show('Error', `Failed to save file in selected location${details}`);
  }
}

function fileAddress(path: string): string {
  return path.startsWith('file://') ? path : `file://${path}`;
}
