import { giveFocus } from './focus.web.ts';

/**
 * Keyboard and screen reader are where the finger is: in the drawer while it is open, and afterwards where they were
 * before. Returns what to call with the drawer's state.
 */
export function followDrawer(drawer: HTMLElement): (isOpen: boolean) => void {
  const screens = drawer.nextElementSibling?.firstElementChild as HTMLElement;
  let wasOpen: boolean | undefined;
  let before: HTMLElement | undefined;

  const enter = () => {
    const first = drawer.querySelector<HTMLElement>('button, input, [tabindex="0"]');
    first?.focus({ preventScroll: true });
    if (first) arrival.disconnect();
  };
  // Its content may still be on its way.
  const arrival = new MutationObserver(enter);

  return (isOpen) => {
    if (isOpen === wasOpen) return;
    const focused = document.activeElement as HTMLElement;
    const returns = wasOpen && (drawer.contains(focused) || focused === document.body);
    // The first key leads into it anyway, and nobody wants a ring on the first picture.
    const isStart = wasOpen === undefined;
    wasOpen = isOpen;
    drawer.inert = !isOpen;
    screens.inert = isOpen;
    arrival.disconnect();
    if (isOpen) {
      before = focused;
      if (isStart) return;
      arrival.observe(drawer, { childList: true, subtree: true });
      enter();
    } else if (returns && before) giveFocus(before);
  };
}
