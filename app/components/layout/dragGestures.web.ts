import { swallowClick } from './mouseDrag.web.ts';

export interface DragHandlers {
  onStart(index: number): void;
  onMove(dx: number, dy: number): void;
  /** `cancelled` is true if the system has interrupted the touch. */
  onEnd(cancelled: boolean): void;
}

const HOLD_MS = 250;
const STILL_PX = 8;
const SCROLL_EDGE_PX = 70;

/**
 * Lets the user drag elements with the attribute `data-drag`. On touch screens a drag starts after a long press, so
 * that scrolling and taps still work. Near the edges the page scrolls. Returns a function that removes the listeners.
 */
export function listenToDrags(element: HTMLElement, handlers: DragHandlers): () => void {
  let press: { id: number; index: number; x: number; y: number; scrolled: number; touch: boolean } | undefined;
  let last = { x: 0, y: 0 };
  let holding = false;
  let timer: ReturnType<typeof setTimeout>;
  let frame = 0;
  const scroller = () => scrollableAround(element);

  const hold = () => {
    if (!press) return;
    holding = true;
    // A scroll event cancels the press of a button, because this is now a drag.
    element.dispatchEvent(new Event('scroll'));
    handlers.onStart(press.index);
    element.setPointerCapture(press.id);
    frame = requestAnimationFrame(scrollAlong);
  };
  const end = (cancelled: boolean) => {
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    press = undefined;
    if (!holding) return;
    holding = false;
    handlers.onEnd(cancelled);
  };
  const report = () => {
    if (press) handlers.onMove(last.x - press.x, last.y - press.y + scroller().scrollTop - press.scrolled);
  };
  function scrollAlong() {
    const box = scroller();
    const { top, bottom } = box.getBoundingClientRect();
    const speed = last.y < top + SCROLL_EDGE_PX ? -1 : last.y > bottom - SCROLL_EDGE_PX ? 1 : 0;
    const before = box.scrollTop;
    box.scrollTop += speed * 8;
    if (box.scrollTop !== before) report();
    frame = requestAnimationFrame(scrollAlong);
  }

  const down = (event: PointerEvent) => {
    const cell = (event.target as Element).closest<HTMLElement>('[data-drag]');
    if (!cell || !event.isPrimary || event.button !== 0) return;
    const touch = event.pointerType === 'touch';
    last = { x: event.clientX, y: event.clientY };
    press = { id: event.pointerId, index: Number(cell.dataset.drag), ...last, scrolled: scroller().scrollTop, touch };
    if (touch) timer = setTimeout(hold, HOLD_MS);
  };
  const move = (event: PointerEvent) => {
    if (!press || event.pointerId !== press.id) return;
    // The button was released outside the element.
    if (!event.buttons) return end(true);
    last = { x: event.clientX, y: event.clientY };
    if (!holding) {
      if (Math.hypot(last.x - press.x, last.y - press.y) < STILL_PX) return;
      if (press.touch) return end(true);
      hold();
    }
    report();
  };
  const up = () => {
    if (holding) swallowClick(element);
    end(false);
  };
  const cancel = () => end(true);
  const preventScrolling = (event: Event) => holding && event.preventDefault();
  const preventContextMenu = (event: Event) => press?.touch && event.preventDefault();

  const listeners: [string, (event: never) => unknown][] = [
    ['pointerdown', down],
    ['pointermove', move],
    ['pointerup', up],
    ['pointercancel', cancel],
    ['touchmove', preventScrolling],
    ['contextmenu', preventContextMenu],
    ['dragstart', (event: Event) => event.preventDefault()],
  ];
  for (const [name, listener] of listeners)
    element.addEventListener(name, listener as EventListener, { passive: false });
  return () => {
    end(true);
    for (const [name, listener] of listeners) element.removeEventListener(name, listener as EventListener);
  };
}

function scrollableAround(element: HTMLElement): HTMLElement {
  for (let box = element.parentElement; box; box = box.parentElement) {
    if (box.scrollHeight > box.clientHeight && /auto|scroll/.test(getComputedStyle(box).overflowY)) return box;
  }
  return document.documentElement;
}
