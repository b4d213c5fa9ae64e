export type PermissionName =
  'notifications' | 'microphone' | 'audioSettings' | 'camera' | 'contacts' | 'calendar' | 'location' | 'mediaLibrary';

export interface Permissions {
  request(name: PermissionName): Promise<boolean>;
}

/** What the user is asked: a browser has no such permissions. */
export const ASKED_OF_USER = ['calendar', 'contacts', 'mediaLibrary'] as const satisfies PermissionName[];
