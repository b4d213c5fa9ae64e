import { removeThinkingTags } from '../../utils/text.ts';

/** The words alone, in lower case and with one blank between them: letters and digits of all scripts. */
export function sanitiseText(text: string): string {
  return removeThinkingTags(text)
    .normalize('NFC')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .toLowerCase()
    .trim();
}
