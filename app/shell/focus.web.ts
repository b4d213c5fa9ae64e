const FOCUSABLE = ':is(button, a, input, textarea, [tabindex]):not([tabindex="-1"])';

/**
 * Returns false if the element can't be focused now. On phones text fields are not focused, because the keyboard would
 * open.
 */
export function giveFocus(element: HTMLElement): boolean {
  const opensKeyboard = element.matches('input, textarea') && matchMedia('(pointer: coarse)').matches;
  if (!opensKeyboard) element.focus({ preventScroll: true });
  return document.activeElement === element;
}

export const giveFocusWithin = (place: Element): boolean =>
  (place.matches(FOCUSABLE) && giveFocus(place as HTMLElement)) ||
  [...place.querySelectorAll<HTMLElement>(FOCUSABLE)].some(giveFocus);
