type Handler = () => boolean | null | undefined;

/**
 * The system's back button arrives as `popstate`. Spare history entries keep the page open for it. Browsers skip
 * entries that were made without a touch, so each touch refills the store for the presses that follow it.
 */
const SPARE_ENTRIES = 6;

/** The top window, because a frame loses its history entries when it reloads. */
const page = window.top ?? window;

const handlers: Handler[] = [];
let listening = false;
let depth = 0;

export const BackHandler = {
  addEventListener(_name: 'hardwareBackPress', handler: Handler) {
    listen();
    handlers.push(handler);
    return {
      remove() {
        const at = handlers.lastIndexOf(handler);
        if (at >= 0) handlers.splice(at, 1);
      },
    };
  },
  exitApp() {
    page.history.go(-depth - 1);
  },
};

function listen() {
  if (listening) return;
  listening = true;
  depth = entryDepth();
  fill(1);
  page.addEventListener('popstate', moved);
  addEventListener('pointerdown', () => fill(SPARE_ENTRIES), { capture: true, passive: true });
  addEventListener('keydown', pressKey, { capture: true });
}

function fill(wanted: number) {
  while (depth < wanted) {
    depth += 1;
    page.history.pushState({ backDepth: depth }, '');
  }
}

/** Escape works like the back button, but never leaves the app. Modals handle it themselves. */
function pressKey({ key, repeat }: KeyboardEvent) {
  if (key === 'Escape' && !repeat && !topModal()) handlers.toReversed().some((handler) => handler());
}

const entryDepth = (): number => page.history.state?.backDepth ?? 0;

function moved() {
  const before = depth;
  depth = entryDepth();
  if (depth >= before) return;
  if (closeTopModal() || handlers.toReversed().some((handler) => handler())) fill(1);
  else BackHandler.exitApp();
}

const topModal = () => document.querySelector('[aria-modal="true"][role="dialog"]');

/** Closes the top modal like the back button. react-native-web's Modal only supports Escape. */
export function closeTopModal(): boolean {
  if (!topModal()) return false;
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
  return true;
}
