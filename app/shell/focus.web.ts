const FOCUSABLE = ':is(button, a, input, textarea, [tabindex]):not([tabindex="-1"])';

/** False where it can't have the focus now. A field doesn't get it on a phone, whose keyboard would come up with it. */
export function giveFocus(element: HTMLElement): boolean {
  const opensKeyboard = element.matches('input, textarea') && matchMedia('(pointer: coarse)').matches;
  if (!opensKeyboard) element.focus({ preventScroll: true });
  return document.activeElement === element;
}

export const giveFocusWithin = (place: Element): boolean =>
  (place.matches(FOCUSABLE) && giveFocus(place as HTMLElement)) ||
  [...place.querySelectorAll<HTMLElement>(FOCUSABLE)].some(giveFocus);
