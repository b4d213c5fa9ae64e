/** "/a/notes.old.txt" gives "notes.old"; a name without a dot gives "". */
export function getFilenameFromPath(path: string): string {
  const name = lastPart(path);
  return name ? name.split('.').slice(0, -1).join('.') : path;
}

/** Also for web addresses: removes everything from "?" on. */
export function getFilenameWithExtFromPath(path: string): string {
  return lastPart(path).split('?')[0] || path;
}

/** The text after the last dot of the name; "" without a dot. */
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

/** A web address for display, without what may be a password or key: the login and the query. */
export function shownAddress(address: string): string {
  return address.replace(/^(\s*https?:\/\/)(?:[^/?#]*@)?([^?#]*).*$/is, '$1$2');
}
