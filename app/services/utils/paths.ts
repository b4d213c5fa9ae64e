/** "/a/notes.old.txt" gives "notes.old"; a name without a dot gives "". */
export function getFilenameFromPath(path: string): string {
  const name = lastPart(path);
  return name ? name.split('.').slice(0, -1).join('.') : path;
}

/** Also of an address: whatever follows a "?" is dropped. */
export function getFilenameWithExtFromPath(path: string): string {
  return lastPart(path).split('?')[0] || path;
}

/** What follows the name's last dot, or "" without one. */
export function getExtension(path: string): string {
  return /\.([^.]*)$/.exec(lastPart(path))?.[1] ?? '';
}

export function dirname(path: string): string {
  return path.slice(0, Math.max(0, path.lastIndexOf('/')));
}

export function join(...parts: string[]): string {
  return parts.join('/').replace(/\/+/g, '/');
}

export function lastPart(path: string): string {
  return path.slice(path.lastIndexOf('/') + 1);
}

/** For an id from outside that names a file; lists of ids are joined by commas. */
export const isPlainFileName = (id: unknown): id is string =>
  typeof id === 'string' && /^[^\\/,\0]+$/.test(id) && !/^\.+$/.test(id);
