import { removeThinkingTags } from '../../utils/text.ts';

/** Keeps only letters and digits, in lower case and with single spaces. */
export function sanitiseText(text: string): string {
  return removeThinkingTags(text)
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .toLowerCase()
    .trim();
}
