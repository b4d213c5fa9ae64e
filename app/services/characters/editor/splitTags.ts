import { LIST_COMMA } from '../../utils/text.ts';

/** Splits " Fantasy, , ELF " into "Fantasy" and "ELF". */
export const splitTags = (text: string): string[] =>
  text
    .split(LIST_COMMA)
    .map((tag) => tag.trim())
    .filter(Boolean);
