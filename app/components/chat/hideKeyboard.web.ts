import { Keyboard } from 'react-native';

/** A hardware keyboard. */
export const hasKeys = (): boolean => !matchMedia('(pointer: coarse)').matches;

/** With a hardware keyboard the field keeps its focus for the next message. */
export function hideKeyboard(): void {
  if (!hasKeys()) Keyboard.dismiss();
}
