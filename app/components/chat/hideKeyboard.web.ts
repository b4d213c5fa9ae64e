import { Keyboard } from 'react-native';

/** Real ones, not those on a screen. */
export const hasKeys = (): boolean => !matchMedia('(pointer: coarse)').matches;

/** Where the keys are real there is nothing to hide: the field keeps its focus for the next message. */
export function hideKeyboard(): void {
  if (!hasKeys()) Keyboard.dismiss();
}
