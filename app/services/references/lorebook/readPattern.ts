/** The regular expression of a key such as "/dragons?/i"; null for plain text and invalid expressions. */
export function readPattern(key: string): RegExp | null {
  try {
    const [, source, flags] = /^\/((?:[^/]|(?<=\\)\/)+)\/([gimsuy]*)$/.exec(key) ?? [];
    return source === undefined ? null : new RegExp(source.replaceAll('\\/', '/'), flags);
  } catch {
    return null;
  }
}
