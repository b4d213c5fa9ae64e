import { shortenString } from '../utils/text.ts';

/** A pasted book would leave a model no room for anything else. */
const LONGEST = 4000;

/** A memory's text as models get it. */
export const memoryText = (text: string) => shortenString(text, LONGEST);
