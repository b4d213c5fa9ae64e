import { shortenString } from '../utils/text.ts';

/** Longer memories, such as pasted documents, are shortened. */
const MAXIMUM_LENGTH = 4000;

/** The text of a memory for a model. */
export const memoryText = (text: string) => shortenString(text, MAXIMUM_LENGTH);
