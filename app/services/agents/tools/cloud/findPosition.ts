import { phone } from '../../../../../phone/ports/phone.ts';
import { tell } from '../../../utils/alerts.ts';

/** The phone's last known position, if the user allows it. */
export async function findPosition(): Promise<{ latitude: number; longitude: number }> {
  if (!(await phone.permissions.request('location'))) {
    tell('Permission to access location was denied', '');
    throw new Error('Location permission not granted');
  }
  const position = await phone.location.lastKnown();
  if (position) return { latitude: position.latitude, longitude: position.longitude };
  tell('Unable to retrieve location', '');
  throw new Error('Unable to retrieve location');
}
