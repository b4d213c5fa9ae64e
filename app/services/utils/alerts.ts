import { phone } from '../../../phone/ports/phone.ts';

/** True for "Ok", false for "Cancel"; there is no other way out. */
export async function AsyncAlertConfirm(title: string, message: string): Promise<boolean> {
  const pressed = await phone.alerts.show(title, message, [{ text: 'Cancel', style: 'cancel' }, { text: 'Ok' }], {
    cancelable: false,
  });
  return pressed === 1;
}
