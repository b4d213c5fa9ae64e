/** Maximum time (ms) and distance (pixels) between both taps. */
const MAX_INTERVAL = 350;
const MAX_DISTANCE = 24;
/** For a tap that has closed a window: some people double-click this slowly, and press what lay below it. */
const AFTER_WINDOW = 1000;

const ACTIVE = 'button, a, input, textarea, [role], [tabindex]';
/** Not what surrounds a window. Whoever closes a menu there may want to press what it has covered. */
const CONTROL = 'button, a, [role]:not([aria-modal])';
/** Also the cards of alarms and notices: the next one moves to where the answered one was. */
const WINDOW = '[aria-modal], [role=alert], [role=status]';
/** Its item makes room for the next one, often in the same element. */
const REMOVES = '[data-removes]';
const LATER = ['touchstart', 'touchend', 'pointerup', 'mousedown', 'mouseup'] as const;

interface Tap {
  element: Element | null;
  /** The window whose control was pressed. */
  window: Element | null;
  at: number;
  x: number;
  y: number;
}

/**
 * Ignores the second tap of a double tap if there is another element now, for example because a dialog has opened or
 * closed, or if it would remove the next item of a list.
 */
export function ignoreDoubleTaps(): void {
  let first: Tap = { element: null, window: null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  let isStray = false;
  /** The latest tap is the second one of a double tap. */
  let isSecond = false;
  let pointer = 0;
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
      const target = event.target as Element;
      const element = target.closest(ACTIVE);
      const isNear = Math.hypot(x - first.x, y - first.y) < MAX_DISTANCE;
      const hasClosed = first.window !== null && !first.window.contains(target);
      const isAfterWindow = hasClosed && isNear && at - first.at < AFTER_WINDOW;
      pointer = event.pointerId;
      isSecond = isNear && at - first.at < MAX_INTERVAL;
      isStray = isAfterWindow || (isSecond && (!isSame(first.element, element) || !!element?.matches(REMOVES)));
      // However often it is pressed, the wait after a window ends.
      if (!isAfterWindow) {
        const window = target.closest(CONTROL)?.closest(WINDOW) ?? null;
        first = isStray ? { ...first, at, x, y } : { element, window, at, x, y };
      }
      if (isStray) stop(event);
    },
    { capture: true },
  );
  const stopStray = (event: Event) => isStray && stop(event);
  for (const type of LATER) addEventListener(type, stopStray, { capture: true, passive: type === 'touchstart' });
  addEventListener(
    'click',
    (event) => {
      // Enter and Space raise a click without a tap. A busy page gets both taps before the first click.
      const { detail, pointerId = pointer } = event as PointerEvent;
      if (detail === 0 || pointerId !== pointer) return;
      // The first click may have changed what the second one hits.
      const isOther = isSecond && !isSame(first.element, (event.target as Element).closest(ACTIVE));
      if (isStray || isOther) stop(event);
    },
    { capture: true },
  );
}

/** Also compares the names, because a list may have created its elements again. */
function isSame(first: Element | null, now: Element | null): boolean {
  return first === now || (!!first && !!now && !first.isConnected && !!nameOf(first) && nameOf(first) === nameOf(now));
}

const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent;
