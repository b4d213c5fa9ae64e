/*
 * Answers Android's permission requests through the phone's permissions port. Android names are
 * translated to the port's names first, and several of them can share one, such as both calendar
 * permissions.
 */
import type { PermissionName } from '../../ports/permissions.ts';
import { phone } from '../../ports/phone.ts';

const PORT_NAMES: Record<string, PermissionName> = {
  CAMERA: 'camera',
  RECORD_AUDIO: 'microphone',
  MODIFY_AUDIO_SETTINGS: 'audioSettings',
  POST_NOTIFICATIONS: 'notifications',
  READ_CONTACTS: 'contacts',
  READ_CALENDAR: 'calendar',
  WRITE_CALENDAR: 'calendar',
  ACCESS_FINE_LOCATION: 'location',
  ACCESS_COARSE_LOCATION: 'location',
  READ_EXTERNAL_STORAGE: 'mediaLibrary',
  WRITE_EXTERNAL_STORAGE: 'mediaLibrary',
  READ_MEDIA_IMAGES: 'mediaLibrary',
  READ_MEDIA_VIDEO: 'mediaLibrary',
};

const PREFIX = 'android.permission.';
const RESULTS = { GRANTED: 'granted', DENIED: 'denied', NEVER_ASK_AGAIN: 'never_ask_again' } as const;

/** Asks the phone. Permissions that no port knows aren't needed here and count as granted. */
async function request(permission: string): Promise<'granted' | 'denied'> {
  // `android.permission.CAMERA` becomes `CAMERA` and then `camera`. A name that isn't in the table
  // gives undefined, and the port isn't asked.
  const name = PORT_NAMES[permission.replace(PREFIX, '')];
  return !name || (await phone.permissions.request(name)) ? RESULTS.GRANTED : RESULTS.DENIED;
}

export const PermissionsAndroid = {
  PERMISSIONS: Object.fromEntries(Object.keys(PORT_NAMES).map((name) => [name, PREFIX + name])),
  RESULTS,
  request,
  // Takes the same path as `request`, so a check reaches the port's `request` too.
  check: async (permission: string) => (await request(permission)) === RESULTS.GRANTED,
  async requestMultiple(permissions: string[]) {
    const answers: Record<string, 'granted' | 'denied'> = {};
    // One after the other: the port gets the next request only when the one before is answered.
    for (const permission of permissions) answers[permission] = await request(permission);
    return answers;
  },
};
