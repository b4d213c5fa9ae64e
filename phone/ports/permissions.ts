export type PermissionName =
  'notifications' | 'microphone' | 'audioSettings' | 'camera' | 'contacts' | 'calendar' | 'location' | 'mediaLibrary';

export interface Permissions {
  request(name: PermissionName): Promise<boolean>;
}

/** Permissions that browsers don't have. The phone asks the user itself. */
export const ASKED_OF_USER = ['calendar', 'contacts', 'mediaLibrary'] as const satisfies PermissionName[];
