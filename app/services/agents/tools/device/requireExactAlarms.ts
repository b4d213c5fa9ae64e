import { phone } from '../../../../../phone/ports/phone.ts';

export async function requireExactAlarms(): Promise<void> {
  if ((await phone.notices.settings()).exactAlarms) return;
  await phone.notices.openAlarmSettings();
  throw new Error(
    'Alarm permission is not enabled. Please enable it in the system settings, then try to set the alarm again.',
  );
}
