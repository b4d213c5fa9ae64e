import { t } from '../../i18n/translation.ts';

/** What the buttons of dialogs say; who asks names them in English. */
const BUTTONS = [
  'Allow',
  'OK',
  'Ok',
  'Cancel',
  'Close',
  'Continue',
  'Delete',
  'Done',
  'Download',
  'Go to',
  'Go to App',
  'Keep',
  'Load',
  'No',
  'Open',
  'Reset',
  'Restart Now',
  'Save',
  'Share',
  'Uninstall',
  'Yes',
] as const;

/** In the language of the interface. Other words stay as they are. */
export function sayButton(text: string): string {
  const known = BUTTONS.find((button) => button === text);
  return known ? t(known) : text;
}
