import { giveFocus, giveFocusWithin } from './focus.web.ts';

/** Where the focus is, or was last, on the page itself or in a dialog over it. */
interface Place {
  layer: Element;
  element: HTMLElement;
  /** Its parents up to the layer, each with the number of the child that leads to it. */
  way: { parent: Element; at: number }[];
}

/** A closed dialog gives the focus back by itself, if it can. */
const LET_OTHERS_MS = 50;

/**
 * A button that vanishes once it is pressed would take the focus with it, and keyboard and screen reader would begin at
 * the top again. What stands in its place gets it, or what was used last below a dialog that has closed.
 */
export function keepVanishingFocus(): void {
  let places: Place[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  addEventListener('focusin', ({ target }) => {
    const place = placeOf(target as HTMLElement);
    const known = places.findIndex(({ layer }) => layer === place.layer);
    places = [...(known < 0 ? places : places.slice(0, known)), place];
  });
  // Whoever presses beside everything wants it nowhere.
  addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget || !document.hasFocus()) return;
    setTimeout(() => {
      if ((target as Element).isConnected && hasNobody()) places = [];
    });
  });

  const handOn = () => {
    if (!hasNobody()) return;
    const next = places.findLast(({ layer, element, way }) => layer.isConnected && (giveFocus(element) || fill(way)));
    if (!next) places = [];
  };
  new MutationObserver(() => {
    if (!hasNobody() || places.at(-1)?.element.isConnected !== false) return;
    clearTimeout(timer);
    timer = setTimeout(handOn, LET_OTHERS_MS);
  }).observe(document.body, { childList: true, subtree: true });
}

const hasNobody = () => document.activeElement === document.body;

function placeOf(element: HTMLElement): Place {
  const layer = element.closest('[aria-modal=true]') ?? document.body;
  const way: Place['way'] = [];
  for (let child: Element = element; child !== layer && child.parentElement; child = child.parentElement) {
    way.push({ parent: child.parentElement, at: [...child.parentElement.children].indexOf(child) });
  }
  return { layer, element, way };
}

/** What comes after the gap, otherwise the field or what else stands before it, as near to it as possible. */
const fill = (way: Place['way']): boolean =>
  way.some(({ parent, at }) => {
    const children = parent.isConnected ? [...parent.children] : [];
    const before = children.slice(0, at).reverse();
    const isField = (child: Element) => child.matches('input, textarea');
    return [...children.slice(at), ...before.filter(isField), ...before].some(giveFocusWithin);
  });
