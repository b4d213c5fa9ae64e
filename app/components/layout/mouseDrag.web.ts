const STILL_PX = 5;
/** After a flick, the list moves on for the distance of this time at its last speed. */
const GLIDE_MS = 150;

/**
 * Lets the user drag a horizontal list with the mouse. Scroll snapping is paused meanwhile. Returns a function that
 * removes the listeners.
 */
export function dragWithMouse(list: HTMLElement): () => void {
  let press: { id: number; x: number; scrolled: number } | undefined;
  let isDragging = false;
  let last = { x: 0, at: 0, speed: 0 };

  const down = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || event.button !== 0 || list.scrollWidth <= list.clientWidth) return;
    press = { id: event.pointerId, x: event.clientX, scrolled: list.scrollLeft };
    last = { x: event.clientX, at: event.timeStamp, speed: 0 };
  };
  const move = (event: PointerEvent) => {
    if (!press || event.pointerId !== press.id) return;
    // The button was released outside the list.
    if (!event.buttons) return end(event);
    const moved = event.clientX - press.x;
    if (!isDragging) {
      if (Math.abs(moved) < STILL_PX) return;
      isDragging = true;
      list.setPointerCapture(press.id);
      // Scroll snapping would prevent the drag.
      list.style.scrollSnapType = 'none';
    }
    const time = Math.max(event.timeStamp - last.at, 1);
    last = { x: event.clientX, at: event.timeStamp, speed: (event.clientX - last.x) / time };
    list.scrollLeft = press.scrolled - moved;
  };
  const end = (event: PointerEvent) => {
    const isFlick = event.timeStamp - last.at < 50;
    press = undefined;
    if (!isDragging) return;
    isDragging = false;
    swallowClick(list);
    const glide = isFlick ? -last.speed * GLIDE_MS : 0;
    const farthest = list.clientWidth / 3;
    settle(list, list.scrollLeft + Math.min(Math.max(glide, -farthest), farthest));
  };
  const keepStill = (event: Event) => event.preventDefault();

  list.addEventListener('pointerdown', down);
  list.addEventListener('pointermove', move);
  list.addEventListener('pointerup', end);
  list.addEventListener('pointercancel', end);
  list.addEventListener('dragstart', keepStill);
  return () => {
    list.removeEventListener('pointerdown', down);
    list.removeEventListener('pointermove', move);
    list.removeEventListener('pointerup', end);
    list.removeEventListener('pointercancel', end);
    list.removeEventListener('dragstart', keepStill);
  };
}

/** Scrolls to the card that is nearest to the target, then enables scroll snapping again. */
function settle(list: HTMLElement, aim: number): void {
  const left = nearestStop(list, aim) ?? aim;
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth';
  const done = () => {
    list.style.scrollSnapType = '';
  };
  const end = Math.min(Math.max(left, 0), list.scrollWidth - list.clientWidth);
  // Without movement there is no `scrollend` event, and older versions of Safari never send it.
  if (Math.abs(end - list.scrollLeft) < 1 || !('onscrollend' in window)) done();
  else list.addEventListener('scrollend', done, { once: true });
  // `scrollTo` is replaced by react-native.
  list.scroll({ left, behavior });
}

function nearestStop(list: HTMLElement, aim: number): number | undefined {
  const frame = list.getBoundingClientRect();
  const cards = [...(list.firstElementChild?.children ?? [])].filter(
    (card) => getComputedStyle(card).scrollSnapAlign === 'center',
  );
  const stops = cards.map((card) => {
    const { left, width } = card.getBoundingClientRect();
    return list.scrollLeft + left + width / 2 - frame.left - frame.width / 2;
  });
  return stops.sort((a, b) => Math.abs(a - aim) - Math.abs(b - aim))[0];
}

/** Ignores the click at the end of a drag. */
export function swallowClick(element: HTMLElement): void {
  const swallow = (event: Event) => event.stopPropagation();
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, { capture: true }), 50);
}
