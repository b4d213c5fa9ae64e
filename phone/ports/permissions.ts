export type PermissionName =
  'notifications' | 'microphone' | 'audioSettings' | 'camera' | 'contacts' | 'calendar' | 'location' | 'mediaLibrary';

export interface Permissions {
  request(name: PermissionName): Promise<boolean>;
}
