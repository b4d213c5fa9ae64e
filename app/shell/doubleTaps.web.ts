/** Maximum time (ms) and distance (pixels) between both taps. */
const MAX_INTERVAL = 350;
const MAX_DISTANCE = 24;

const ACTIVE = 'button, a, input, textarea, [role], [tabindex]';
const LATER = ['touchstart', 'touchend', 'pointerup', 'mousedown', 'mouseup', 'click'] as const;

/**
 * Ignores the second tap of a double tap if there is another element now, for example because a dialog has opened or
 * closed.
 */
export function ignoreDoubleTaps(): void {
  let first = { element: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  let isStray = false;
  const stop = (event: Event) => {
    event.stopImmediatePropagation();
    // Keeps the focus where it is.
    if (event.cancelable && event.type !== 'touchstart') event.preventDefault();
  };
  addEventListener(
    'pointerdown',
    (event) => {
      if (!event.isPrimary) return;
      const { timeStamp: at, clientX: x, clientY: y } = event;
      const element = (event.target as Element).closest(ACTIVE);
      const isSecond = at - first.at < MAX_INTERVAL && Math.hypot(x - first.x, y - first.y) < MAX_DISTANCE;
      isStray = isSecond && !isSame(first.element, element);
      first = { element: isStray ? first.element : element, at, x, y };
      if (isStray) stop(event);
    },
    { capture: true },
  );
  // Enter and Space raise a click without a tap.
  const isFromKey = (event: Event) => event.type === 'click' && (event as MouseEvent).detail === 0;
  const stopStray = (event: Event) => isStray && !isFromKey(event) && stop(event);
  for (const type of LATER) addEventListener(type, stopStray, { capture: true, passive: type === 'touchstart' });
}

/** Also compares the names, because a list may have created its elements again. */
function isSame(first: Element | null, now: Element | null): boolean {
  return first === now || (!!first && !!now && !first.isConnected && !!nameOf(first) && nameOf(first) === nameOf(now));
}

const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent;
