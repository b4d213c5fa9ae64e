import { giveFocus } from './focus.web.ts';

const HEADING = 'h1';
/** The screen's code may still be on its way. */
const ARRIVES_WITHIN_MS = 3000;

/** The page opens without a ring around anything. */
let isStart = true;

/**
 * Screen readers are told of a new screen by its heading, and are led back to where they left the one below. Returns
 * what to call each time the screen comes to the front; that returns what ends it.
 */
export function followScreen(place: HTMLElement): () => () => void {
  let last: HTMLElement | undefined;
  place.addEventListener('focusin', ({ target }) => {
    last = target as HTMLElement;
  });
  return () => {
    const wasStart = isStart;
    isStart = false;
    const begin = performance.now();
    let frame = 0;
    const enter = () => {
      const heading = place.querySelector<HTMLElement>(HEADING);
      if (heading) nameWindow(heading.firstChild?.textContent ?? '');
      // Some screens have a field that wants to be filled in.
      const isThere = wasStart || place.contains(document.activeElement) || hasDialog();
      if (heading && (isThere || giveFocus(last?.isConnected ? last : focusable(heading)))) return;
      if (performance.now() - begin < ARRIVES_WITHIN_MS) frame = requestAnimationFrame(enter);
    };
    frame = requestAnimationFrame(enter);
    return () => cancelAnimationFrame(frame);
  };
}

const hasDialog = () => document.querySelector('[role=dialog][aria-modal=true]') !== null;

function focusable(heading: HTMLElement): HTMLElement {
  heading.tabIndex = -1;
  return heading;
}

function nameWindow(screen: string): void {
  const title = screen.trim();
  // On a large screen the app is a frame in the window.
  (window.top ?? window).document.title = title && title !== 'Veyra' ? `${title} – Veyra` : 'Veyra';
}
