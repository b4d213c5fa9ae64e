const STILL_PX = 5;
/** How far a flick goes on by itself: this many milliseconds at its last speed. */
const GLIDE_MS = 150;

/** Lets a mouse drag a sideways list as a finger does. Cards that snap into place do so afterwards. Returns what ends it. */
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
    const moved = event.clientX - press.x;
    if (!isDragging) {
      if (Math.abs(moved) < STILL_PX) return;
      isDragging = true;
      list.setPointerCapture(press.id);
      // While it snaps, a list can't follow.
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

/** Glides to the card next to where it was heading, then lets the list snap again. */
function settle(list: HTMLElement, aim: number): void {
  const left = nearestStop(list, aim) ?? aim;
  const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth';
  const done = () => {
    list.style.scrollSnapType = '';
  };
  const end = Math.min(Math.max(left, 0), list.scrollWidth - list.clientWidth);
  // Nothing moves, so nothing would end.
  if (Math.abs(end - list.scrollLeft) < 1) done();
  else list.addEventListener('scrollend', done, { once: true });
  // react-native gives a list another `scrollTo`.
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

/** A drag ends in a click, which would press what lies under the pointer. */
export function swallowClick(element: HTMLElement): void {
  const swallow = (event: Event) => event.stopPropagation();
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, { capture: true }), 50);
}
