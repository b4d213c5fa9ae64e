import type { View } from 'react-native';

/** Scrolls an opened element into view. */
export function showWhole(view: View | null): void {
  (view as HTMLElement | null)?.scrollIntoView({ block: 'nearest' });
}
