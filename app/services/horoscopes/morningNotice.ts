import { phone } from '../../../phone/ports/phone.ts';
import { NotificationService } from '../notifications/NotificationService.ts';

const KEY = 'horoscope-notifications';

export const hasMorningNotice = async () => (await phone.store.get(KEY)) === 'true';

/** After an error the previous value is restored. */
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
