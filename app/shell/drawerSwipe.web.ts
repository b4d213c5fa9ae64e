/** Access to the drawer for swipes. */
export interface DrawerHandle {
  isOpen: boolean;
  /** False on screens that disable the swipe. */
  isFree(): boolean;
  set(open: boolean): void;
}

/** The closed drawer can be opened from this part of the width. */
const EDGE = 0.7;
/** Distance in pixels after which the direction of a swipe is clear. */
const DECIDED = 6;
/** Speed of a flick in pixels per millisecond. It opens or closes the drawer at any position. */
const FLICK = 0.3;

/**
 * Opens and closes the drawer by swipes, because the navigator doesn't support them in browsers. Returns a function
 * that removes the listeners.
 */
export function handleDrawerSwipes(drawer: HTMLElement, handle: () => DrawerHandle): () => void {
  const screens = drawer.nextElementSibling as HTMLElement;
  const cover = screens.lastElementChild as HTMLElement;
  const ground = drawer.parentElement as HTMLElement;
  const moved = [drawer, screens, cover];
  let start: { x: number; y: number; at: number } | undefined;
  let pulling = false;

  const openPart = (x: number) => {
    const width = drawer.offsetWidth;
    const from = handle().isOpen ? width : 0;
    return Math.min(Math.max(from + x - (start?.x ?? x), 0), width) / width;
  };
  const place = (part: number) => {
    const x = `translateX(${part * drawer.offsetWidth}px)`;
    drawer.style.transform = x;
    screens.style.transform = x;
    cover.style.opacity = String(part);
  };

  const begin = (event: TouchEvent) => {
    const touch = event.touches[0];
    const { isOpen, isFree } = handle();
    const isNear = touch && touch.clientX - ground.getBoundingClientRect().left < EDGE * ground.offsetWidth;
    const mayPull = event.touches.length === 1 && (isOpen || (isNear && isFree()));
    start = touch && mayPull ? { x: touch.clientX, y: touch.clientY, at: event.timeStamp } : undefined;
  };
  const move = (event: TouchEvent) => {
    const touch = event.touches[0];
    if (!start || !touch) return;
    if (!pulling) {
      const x = touch.clientX - start.x;
      const y = touch.clientY - start.y;
      if (Math.hypot(x, y) < DECIDED) return;
      const isAlong = Math.abs(x) > 2 * Math.abs(y) && x > 0 !== handle().isOpen;
      if (!isAlong || event.defaultPrevented || !event.cancelable || takesSwipes(event.target as Element, ground)) {
        start = undefined;
        return;
      }
      pulling = true;
      for (const { style } of moved) style.transitionDuration = '0s';
    }
    event.preventDefault();
    place(openPart(touch.clientX));
  };
  const end = (event: TouchEvent) => {
    if (start && pulling) {
      const x = event.changedTouches[0]?.clientX ?? start.x;
      const speed = (x - start.x) / (event.timeStamp - start.at);
      const opens = Math.abs(speed) > FLICK ? speed > 0 : openPart(x) > 0.5;
      for (const { style } of moved) style.transitionDuration = '';
      // The navigator's own animation continues from here.
      for (const { style } of moved) style.transition = style === cover.style ? 'opacity 0.3s' : 'transform 0.3s';
      place(opens ? 1 : 0);
      const drawerHandle = handle();
      drawerHandle.isOpen = opens;
      drawerHandle.set(opens);
    }
    start = undefined;
    pulling = false;
  };

  ground.addEventListener('touchstart', begin, { passive: true });
  ground.addEventListener('touchmove', move, { passive: false });
  ground.addEventListener('touchend', end, { passive: true });
  ground.addEventListener('touchcancel', end, { passive: true });
  return () => {
    ground.removeEventListener('touchstart', begin);
    ground.removeEventListener('touchmove', move);
    ground.removeEventListener('touchend', end);
    ground.removeEventListener('touchcancel', end);
  };
}

/** True for horizontal lists, sliders and other elements that can be dragged. */
function takesSwipes(target: Element, ground: Element): boolean {
  for (let element: Element | null = target; element && element !== ground; element = element.parentElement) {
    const { overflowX, touchAction } = getComputedStyle(element);
    if (touchAction === 'none' || touchAction === 'pan-y') return true;
    if (element.scrollWidth > element.clientWidth && /auto|scroll/.test(overflowX)) return true;
  }
  return false;
}
