import { giveFocus, giveFocusWithin } from './focus.web.ts';

/** Dialogs and notices. Their focus must not replace the one of the page. */
const LAYERS = '[aria-modal=true], [role=alert], [role=status]';

/** The current or last focus of the page or of an open layer. */
interface Place {
  layer: Element;
  element: HTMLElement;
  /** The parents of the element, each with the index of the child on the way to it. */
  way: { parent: Element; at: number }[];
}

/** Closed dialogs restore the focus themselves, if possible. */
const RESTORE_AFTER_MS = 50;
/** A screen that is built anew, such as a chat after an edit, is complete within this time. */
const REBUILT_WITHIN_MS = 2000;
/** A second key press within this time was meant for the removed element. */
const IGNORE_KEYS_MS = 500;

/**
 * When the focused element is removed, for example a button after a press, keyboard and screen reader users would start
 * at the top again. This moves the focus to the element that is there now, or to the last one below a closed dialog. If
 * the screen is being built anew, the focus follows as soon as the same element is there again.
 */
export function restoreLostFocus(): void {
  let places: Place[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let successor: { element: EventTarget | null; since: number } | undefined;
  /** What the successor stands in for, until the user does something. */
  let missed: Place | undefined;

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

  /** Goes back to what was lost, if that is there again. */
  const follow = () => {
    if (!successor || !missed || document.activeElement !== successor.element) return;
    if (performance.now() - successor.since > REBUILT_WITHIN_MS) return;
    const again = counterpart(missed);
    if (again && again !== successor.element && giveFocus(again)) successor.element = again;
  };
  const moveFocus = () => {
    if (!hasNoFocus()) return;
    const lost = places.findLast((place) => place.layer.isConnected && (giveFocus(place.element) || fill(place)));
    if (!lost) {
      places = [];
      return;
    }
    // What stood in for it until now was removed, too.
    if (!missed || lost.element !== successor?.element) missed = lost;
    successor = { element: document.activeElement, since: performance.now() };
    follow();
  };
  addEventListener(
    'pointerdown',
    () => {
      missed = undefined;
    },
    { capture: true },
  );
  addEventListener(
    'keydown',
    (event) => {
      const age = event.target === successor?.element ? performance.now() - successor.since : Number.POSITIVE_INFINITY;
      // Somebody writes on in a field that is being built anew. A space must not press the button that stands in for it.
      const isText = event.key.length === 1 && !event.ctrlKey && !event.metaKey && !event.altKey;
      const isInField = event.target instanceof Element && event.target.matches(FIELD);
      const isForField = isText && !isInField && missed?.element.matches(FIELD);
      if (!isForField || age > REBUILT_WITHIN_MS) missed = undefined;
      const isPress = event.key === 'Enter' || (event.key === ' ' && !isInField);
      if (!isPress || age > (missed ? REBUILT_WITHIN_MS : IGNORE_KEYS_MS)) return;
      event.preventDefault();
      event.stopPropagation();
    },
    { capture: true },
  );
  new MutationObserver(() => {
    follow();
    if (!hasNoFocus() || places.at(-1)?.element.isConnected !== false) return;
    clearTimeout(timer);
    timer = setTimeout(moveFocus, RESTORE_AFTER_MS);
  }).observe(document.body, { childList: true, subtree: true });
}

const hasNoFocus = () => document.activeElement === document.body;

function placeOf(element: HTMLElement): Place {
  const layer = element.closest(LAYERS) ?? document.body;
  const way: Place['way'] = [];
  for (let child: Element = element; child !== layer && child.parentElement; child = child.parentElement) {
    way.push({ parent: child.parentElement, at: [...child.parentElement.children].indexOf(child) });
  }
  return { layer, element, way };
}

const FIELD = 'textarea, input:not([type=checkbox])';
const hasField = (place: Element) => place.matches(FIELD) || place.querySelector(FIELD) !== null;

/** The element that lies where the removed one was, if it is of the same kind. Rows are found again by their id. */
function counterpart({ element, way }: Place): HTMLElement | undefined {
  for (const [steps, { parent }] of way.entries()) {
    const start = parent.isConnected ? parent : parent.id && document.getElementById(parent.id);
    if (!start) continue;
    const rest = way.slice(0, steps + 1).reverse();
    const found = rest.reduce<Element | undefined>((place, { at }) => place?.children[at], start);
    return found?.tagName === element.tagName && found.role === element.role ? (found as HTMLElement) : undefined;
  }
  return undefined;
}

/** Focuses that; otherwise the next element after the removed one, a text field or another element before it. */
function fill(place: Place): boolean {
  const same = counterpart(place);
  if (same && giveFocus(same)) return true;
  return place.way.some(({ parent, at }) => {
    const children = parent.isConnected ? [...parent.children] : [];
    const before = children.slice(0, at).reverse();
    return [...children.slice(at), ...before.filter(hasField), ...before].some(giveFocusWithin);
  });
}
