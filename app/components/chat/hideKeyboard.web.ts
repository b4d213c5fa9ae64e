import { Keyboard, type TextInput } from 'react-native';

/** A hardware keyboard. */
export const hasKeys = (): boolean => !matchMedia('(pointer: coarse)').matches;

/** With a hardware keyboard the field keeps its focus for the next message. */
export function hideKeyboard(): void {
  if (!hasKeys()) Keyboard.dismiss();
}

/**
 * As the `ref` of a chat's message field: it has the focus from the start, so that no first letters are lost. Below an open
 * drawer it can't have it yet: there `app/shell` gives it, when the chat comes into view. On phones the keyboard on the
 * screen would cover half the chat.
 */
export function focusField(field: TextInput | null): void {
  const element = field as unknown as HTMLTextAreaElement | null;
  if (!element || !hasKeys()) return;
  element.autofocus = true;
  element.focus({ preventScroll: true });
}
