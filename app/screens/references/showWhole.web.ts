import type { View } from 'react-native';

/** What unfolds at the foot of a list comes into view. */
export function showWhole(view: View | null): void {
  (view as HTMLElement | null)?.scrollIntoView({ block: 'nearest' });
}
