import { phone } from '../../../phone/ports/phone.ts';
import { NotificationService } from '../notifications/NotificationService.ts';

const KEY = 'horoscope-notifications';

export const hasMorningNotice = async () => (await phone.store.get(KEY)) === 'true';

/** Where the notice can't be changed, the stored answer is the one before. */
export async function setMorningNotice(isOn: boolean): Promise<void> {
  const before = await hasMorningNotice();
  await phone.store.set(KEY, String(isOn));
  try {
    if (isOn) await NotificationService.scheduleHoroscopeNotifications();
    else await NotificationService.cancelHoroscopeNotifications();
  } catch (error) {
    await phone.store.set(KEY, String(before));
    throw error;
  }
}
