/**
 * React also writes each text into a multiline field as its default. Chrome would then undo letter by letter, and lose what
 * was deleted 1,000 letters ago.
 */
export function keepUndo(field: unknown): void {
  if (!(field instanceof HTMLTextAreaElement)) return;
  Object.defineProperty(field, 'defaultValue', { get: () => field.value, set: () => {}, configurable: true });
}
