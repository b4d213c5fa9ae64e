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
const LATER = ['touchstart', 'touchend', 'pointerup', 'mousedown', 'mouseup', 'click'] as const;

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
 * closed.
 */
export function ignoreDoubleTaps(): void {
  let first: Tap = { element: null, window: null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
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
      const target = event.target as Element;
      const element = target.closest(ACTIVE);
      const isNear = Math.hypot(x - first.x, y - first.y) < MAX_DISTANCE;
      const hasClosed = first.window !== null && !first.window.contains(target);
      const isAfterWindow = hasClosed && isNear && at - first.at < AFTER_WINDOW;
      isStray = isAfterWindow || (isNear && at - first.at < MAX_INTERVAL && !isSame(first.element, element));
      // However often it is pressed, the wait after a window ends.
      if (!isAfterWindow) {
        const window = target.closest(CONTROL)?.closest(WINDOW) ?? null;
        first = isStray ? { ...first, at, x, y } : { element, window, at, x, y };
      }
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
