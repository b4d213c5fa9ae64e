import { LIST_COMMA } from '../../utils/text.ts';

/** " Fantasy, , ELF " gives "Fantasy" and "ELF". */
export const splitTags = (text: string): string[] =>
  text
    .split(LIST_COMMA)
    .map((tag) => tag.trim())
    .filter(Boolean);
