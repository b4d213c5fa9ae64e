import type { View } from 'react-native';

/** A talk grows upward: what is unfolded in it may begin above the window. Then it is scrolled to its first line. */
export function showFromTop(view: View | null): void {
  const element = view as HTMLElement | null;
  const talk = element?.closest('[role="log"]');
  if (!element || !talk) return;
  const top = talk.getBoundingClientRect().top + Number.parseFloat(getComputedStyle(talk).scrollPaddingTop);
  if (element.getBoundingClientRect().top < top) element.scrollIntoView({ block: 'start' });
}
