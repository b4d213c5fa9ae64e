/** Models like to put a title between quotes. */
export const unquoted = (title: string): string => title.trim().replace(/^"(.*)"$/s, '$1');
