/*
 * Copies text with the browser's clipboard API, or through a selected field when that fails.
 * `setText` rejects only when both fail.
 */
import type { Clipboard } from '../ports/clipboard.ts';

export const clipboard: Clipboard = {
  async setText(text) {
    try {
      await navigator.clipboard.writeText(text);
    } catch {
      if (!copySelected(text)) throw new Error('The browser refused to copy the text.');
    }
  },
};

/** The old method, which needs no permission. */
function copySelected(text: string): boolean {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.style.position = 'fixed';
  // Placed beside the focused element, so that a dialog which keeps the focus doesn't take it from
  // the field.
  (focused?.parentElement ?? document.body).append(field);
  field.select();
  const copied = document.execCommand('copy');
  field.remove();
  if (focused instanceof HTMLElement) focused.focus();
  return copied;
}
