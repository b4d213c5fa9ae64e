/** " Fantasy, , ELF " gives "Fantasy" and "ELF". */
export const splitTags = (text: string): string[] =>
  text
    .split(',')
    .map((tag) => tag.trim())
    .filter(Boolean);
