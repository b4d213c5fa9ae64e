import type { AlertButton } from '../../../phone/ports/alerts.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from './errors.ts';

type Translate = (text: string) => string;

const asItIs: Translate = (text) => text;

/** Nobody waits until it is closed. */
export function tell(title: string, message: string): void {
  phone.alerts.show(title, message).catch(console.error);
}

export function tellError(error: unknown, translate = asItIs): void {
  tell(translate('Error'), messageOf(error));
}

/** For a screen of settings that can't be left like this. */
export function tellInvalidSettings(translate = asItIs): void {
  const message = translate('Please correct all errors before leaving this screen.');
  phone.alerts.show(translate('Invalid Settings'), message, [{ text: 'Ok' }]).catch(console.error);
}

/** Whether the user chose to go on; `goOn` is the button for it. */
export async function isConfirmed(title: string, question: string, goOn: AlertButton, no = 'Cancel'): Promise<boolean> {
  return (await phone.alerts.show(title, question, [{ text: no, style: 'cancel' }, goOn])) === 1;
}

/** True for "Ok", false for "Cancel". */
export async function AsyncAlertConfirm(title: string, message: string): Promise<boolean> {
  return isConfirmed(title, message, { text: 'Ok' });
}
