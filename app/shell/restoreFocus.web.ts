import { giveFocus, giveFocusWithin } from './focus.web.ts';

/** The current or last focus of the page or of an open dialog. */
interface Place {
  layer: Element;
  element: HTMLElement;
  /** The parents of the element, each with the index of the child on the way to it. */
  way: { parent: Element; at: number }[];
}

/** Closed dialogs restore the focus themselves, if possible. */
const RESTORE_AFTER_MS = 50;
/** A second key press within this time was meant for the removed element. */
const IGNORE_KEYS_MS = 500;

/**
 * When the focused element is removed, for example a button after a press, keyboard and screen reader users would start
 * at the top again. This moves the focus to the element that is there now, or to the last one below a closed dialog.
 */
export function restoreLostFocus(): void {
  let places: Place[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let successor: { element: EventTarget | null; since: number } | undefined;

  addEventListener('focusin', ({ target }) => {
    const place = placeOf(target as HTMLElement);
    const known = places.findIndex(({ layer }) => layer === place.layer);
    places = [...(known < 0 ? places : places.slice(0, known)), place];
  });
  // After a press on an empty area, the focus should be nowhere.
  addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || !document.hasFocus()) return;
    setTimeout(() => {
      if ((target as Element).isConnected && hasNoFocus()) places = [];
    });
  });

  const moveFocus = () => {
    if (!hasNoFocus()) return;
    const next = places.findLast(({ layer, element, way }) => layer.isConnected && (giveFocus(element) || fill(way)));
    if (next) successor = { element: document.activeElement, since: performance.now() };
    else places = [];
  };
  addEventListener(
    'keydown',
    (event) => {
      const isPress = event.key === 'Enter' || event.key === ' ';
      if (!isPress || event.target !== successor?.element || performance.now() - successor.since > IGNORE_KEYS_MS)
        return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
  new MutationObserver(() => {
    if (!hasNoFocus() || places.at(-1)?.element.isConnected !== false) return;
    clearTimeout(timer);
    timer = setTimeout(moveFocus, RESTORE_AFTER_MS);
  }).observe(document.body, { childList: true, subtree: true });
}

const hasNoFocus = () => document.activeElement === document.body;

function placeOf(element: HTMLElement): Place {
  const layer = element.closest('[aria-modal=true]') ?? document.body;
  const way: Place['way'] = [];
  for (let child: Element = element; child !== layer && child.parentElement; child = child.parentElement) {
    way.push({ parent: child.parentElement, at: [...child.parentElement.children].indexOf(child) });
  }
  return { layer, element, way };
}

const FIELD = 'textarea, input:not([type=checkbox])';
const hasField = (place: Element) => place.matches(FIELD) || place.querySelector(FIELD) !== null;

/** Focuses the next element after the removed one; otherwise a text field or another element before it. */
const fill = (way: Place['way']): boolean =>
  way.some(({ parent, at }) => {
    const children = parent.isConnected ? [...parent.children] : [];
    const before = children.slice(0, at).reverse();
    return [...children.slice(at), ...before.filter(hasField), ...before].some(giveFocusWithin);
  });
