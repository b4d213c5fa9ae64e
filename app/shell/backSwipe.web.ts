/** Distance in pixels after which the direction of a swipe is clear. */
const DECIDED = 6;

type Swipe = { x: number; y: number; isStopped?: boolean };

/**
 * Browsers interpret unhandled horizontal swipes as "back", and leave the app. This prevents it, except for elements
 * that can scroll in this direction.
 */
export function preventBackSwipes(): void {
  let swipe: Swipe | undefined;
  addEventListener(
    'touchstart',
    ({ touches: [touch, other] }) => {
      swipe = touch && !other ? { x: touch.clientX, y: touch.clientY } : undefined;
    },
    { passive: true },
  );
  addEventListener(
    'touchmove',
    (event) => {
      const [touch] = event.touches;
      if (!swipe || !touch || !event.cancelable) return;
      const x = touch.clientX - swipe.x;
      const y = touch.clientY - swipe.y;
      if (swipe.isStopped === undefined && Math.hypot(x, y) >= DECIDED) {
        swipe.isStopped = Math.abs(x) > Math.abs(y) && !canScroll(event.target as Element, -Math.sign(x));
      }
      if (swipe.isStopped) event.preventDefault();
    },
    { passive: false },
  );
}

function canScroll(target: Element, direction: number): boolean {
  for (let element: Element | null = target; element; element = element.parentElement) {
    const room = direction > 0 ? element.scrollWidth - element.clientWidth - element.scrollLeft : element.scrollLeft;
    if (room >= 1 && /auto|scroll/.test(getComputedStyle(element).overflowX)) return true;
  }
  return false;
}
