/** Models often put titles in quotes. */
export const unquoted = (title: string): string => title.trim().replace(/^"(.*)"$/s, '$1');
