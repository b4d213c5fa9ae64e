import type { View } from 'react-native';

/** The list grows upwards, so the start of an unfolded section may be above the window. Then scrolls to it. */
export function showFromTop(view: View | null): void {
  const element = view as HTMLElement | null;
  const talk = element?.closest('[role="log"]');
  if (!element || !talk) return;
  const top = talk.getBoundingClientRect().top + Number.parseFloat(getComputedStyle(talk).scrollPaddingTop);
  if (element.getBoundingClientRect().top < top) element.scrollIntoView({ block: 'start' });
}
