/** From one press to the next of a double tap, in milliseconds and pixels. */
const SOON = 350;
const NEAR = 24;

const ACTIVE = 'button, a, input, textarea, [role], [tabindex]';
const LATER = ['touchstart', 'touchend', 'pointerup', 'mousedown', 'mouseup', 'click'] as const;

/**
 * The second tap of a double tap is meant for what the first one touched: it never presses what has come up there, or lay
 * beneath it, in between.
 */
export function stopDoubleTaps(): void {
  let first = { element: null as Element | null, at: Number.NEGATIVE_INFINITY, x: 0, y: 0 };
  let isStray = false;
  const stop = (event: Event) => {
    event.stopImmediatePropagation();
    // What has the focus keeps it.
    if (event.cancelable && event.type !== 'touchstart') event.preventDefault();
  };
  addEventListener(
    'pointerdown',
    (event) => {
      if (!event.isPrimary) return;
      const { timeStamp: at, clientX: x, clientY: y } = event;
      const element = (event.target as Element).closest(ACTIVE);
      const isSecond = at - first.at < SOON && Math.hypot(x - first.x, y - first.y) < NEAR;
      isStray = isSecond && !isSame(first.element, element);
      first = { element: isStray ? first.element : element, at, x, y };
      if (isStray) stop(event);
    },
    { capture: true },
  );
  for (const type of LATER) {
    addEventListener(type, (event) => isStray && stop(event), { capture: true, passive: type === 'touchstart' });
  }
}

/** A list that was drawn anew has another element in the place of the first. */
function isSame(first: Element | null, now: Element | null): boolean {
  return first === now || (!!first && !!now && !first.isConnected && nameOf(first) === nameOf(now));
}

const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent;
