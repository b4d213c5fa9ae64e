/** A screen that no phone has. What runs in a frame already is the phone. */
export const isLargeScreen = (): boolean => self === top && screen.width >= 600 && screen.height >= 480;

/**
 * On a large screen the page shows itself once more, in a frame of phone size (see index.html). Whatever runs there has
 * a phone's window, and keeps running when the frame fills a window that was made narrow.
 */
export function showPhone(): void {
  const phone = document.createElement('iframe');
  phone.id = 'phone';
  phone.title = document.title;
  // With the key, notice or text that the address brings. They are the phone's now.
  phone.src = location.href;
  history.replaceState(history.state, '', '/');
  // Keys belong to the phone, also after a press beside it.
  phone.onload = () => phone.focus();
  addEventListener('mousedown', (event) => event.preventDefault());
  addEventListener('hashchange', () => handOn(phone.contentWindow));
  document.body.replaceChildren(phone);
}

/** A new address in this window differs in its end alone, for which browsers load no page anew. */
function handOn(phone: Window | null): void {
  const { hash } = location;
  if (!phone || !hash) return;
  history.replaceState(history.state, '', '/');
  phone.location.replace(phone.location.pathname + phone.location.search + hash);
}
