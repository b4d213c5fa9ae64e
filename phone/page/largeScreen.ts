import { watchAppLaunches } from './incomingRequests.ts';

/** Larger than a phone's screen. A page inside a frame is already the phone. */
export const isLargeScreen = (): boolean => self === top && screen.width >= 600 && screen.height >= 480;

/**
 * On a large screen the page loads itself again in a frame with the size of a phone (see index.html). The app runs in that
 * frame, also when the window becomes narrow and the frame fills it.
 */
export function showPhone(): void {
  const phone = document.createElement('iframe');
  phone.id = 'phone';
  phone.title = document.title;
  // Passes on the token, notice or text in the URL.
  phone.src = location.href;
  history.replaceState(history.state, '', '/');
  // The frame keeps the keyboard focus, also after a click beside it.
  phone.onload = () => phone.focus();
  addEventListener('mousedown', (event) => event.preventDefault());
  addEventListener('hashchange', () => forwardHash(phone.contentWindow));
  watchAppLaunches(() => phone.contentWindow);
  document.body.replaceChildren(phone);
}

/** Also what is around the app's frame, which belongs to the same build. */
export const reloadWindow = (): void => (top ?? self).location.reload();

/** When only the URL's hash changes, browsers don't reload the page. */
function forwardHash(phone: Window | null): void {
  const { hash } = location;
  if (!phone || !hash) return;
  history.replaceState(history.state, '', '/');
  phone.location.replace(phone.location.pathname + phone.location.search + hash);
}
