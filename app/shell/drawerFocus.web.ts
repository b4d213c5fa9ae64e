import { giveFocus } from './focus.web.ts';

/**
 * Moves the focus into the drawer when it opens, and back when it closes. Returns a function that must be called with
 * the state of the drawer.
 */
export function moveFocusWithDrawer(drawer: HTMLElement): (isOpen: boolean) => void {
  const screens = drawer.nextElementSibling?.firstElementChild as HTMLElement;
  let wasOpen: boolean | undefined;
  let before: HTMLElement | undefined;

  const enter = () => {
    const first = drawer.querySelector<HTMLElement>('button, input, [tabindex="0"]');
    first?.focus({ preventScroll: true });
    if (first) arrival.disconnect();
  };
  // The content may still be loading.
  const arrival = new MutationObserver(enter);

  return (isOpen) => {
    if (isOpen === wasOpen) return;
    const focused = document.activeElement as HTMLElement;
    const returns = wasOpen && (drawer.contains(focused) || focused === document.body);
    // At the start of the app no focus ring should be visible.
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
