/** A path below "/documents", "/caches" or "/temporary". It can begin with "file://". */
export type Path = string;

/** A `Path`, or a "content://" address in the phone's shared storage. */
export type Source = string;

export type Bytes = Uint8Array;

/** The name of a backup in "/temporary". It holds everything, so the device deletes it when it starts and ends. */
export const BACKUP_NAME = /^backup_\d+\.veyradata$/;

/** Checks ids from outside that are used as file names. Commas are forbidden because they separate ids in lists. */
export const isPlainFileName = (id: unknown): id is string =>
  typeof id === 'string' && /^[^\\/,\0]+$/.test(id) && !/^\.+$/.test(id);
