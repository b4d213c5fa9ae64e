import type { EntriesPageSide, NoticesPageSide } from '../ports/pageSide.ts';

const REQUEST_EVENT = 'veyra-arrival';
/** Sends a request to a page that is already open. `search` has the form of a URL's query. */
const dispatchRequest = (page: Window | null, search: string) =>
  page?.dispatchEvent(new CustomEvent(REQUEST_EVENT, { detail: search }));

const ASSISTANT = '?entry=assistant';
const ASSISTANT_KEY = 'F2';
/** The launch that opened this window is reported too, and is ignored. */
const FIRST_START_MS = 2000;

/** Handles pressed notices, texts shared from other apps, shortcuts of the app's icon, and the assistant's key. */
export async function handleIncomingRequests(entries: EntriesPageSide, notices: NoticesPageSide): Promise<void> {
  const take = (search: string) => handleQuery(new URLSearchParams(search), entries, notices);
  addEventListener(REQUEST_EVENT, (event) => {
    take((event as CustomEvent<string>).detail).catch(console.warn);
  });
  addEventListener('keydown', (event) => {
    if (event.key !== ASSISTANT_KEY || event.repeat) return;
    event.preventDefault();
    dispatchRequest(self, ASSISTANT);
  });
  if (self === top) watchAppLaunches(() => self);

  const { search } = location;
  if (!search) return;
  // A reload must not handle it again.
  history.replaceState(history.state, '', location.pathname);
  await take(search);
}

/** When the installed app is launched again, its open window handles the new launch's request. */
export function watchAppLaunches(page: () => Window | null): void {
  const { launchQueue } = globalThis as { launchQueue?: LaunchQueue };
  const opened = performance.now();
  launchQueue?.setConsumer(({ targetURL }) => {
    if (targetURL && performance.now() > opened + FIRST_START_MS) dispatchRequest(page(), new URL(targetURL).search);
  });
}

interface LaunchQueue {
  setConsumer(consume: (start: { targetURL?: string }) => void): void;
}

/** Shown beside the phone on a large screen. The returned function removes it. */
export function showAssistantButton(label: string): () => void {
  if (!frameElement) return () => {};
  const outside = frameElement.ownerDocument;
  const button = outside.createElement('button');
  button.id = 'assistant';
  button.title = `${label} (${ASSISTANT_KEY})`;
  button.ariaLabel = label;
  button.onclick = () => {
    self.focus();
    dispatchRequest(self, ASSISTANT);
  };
  outside.body.append(button);
  return () => button.remove();
}

async function handleQuery(query: URLSearchParams, entries: EntriesPageSide, notices: NoticesPageSide): Promise<void> {
  const notice = query.get('notice');
  if (notice) await notices.pressed(notice);
  const sharedId = query.get('shared');
  if (sharedId) await handleSharedText(sharedId, entries);
  // Apps that were installed with an older manifest still pass short texts in the URL.
  const shared = ['shared-title', 'shared-text', 'shared-address'].map((name) => query.get(name)).filter(Boolean);
  if (shared.length) await entries.raise('shared', { text: shared.join('\n') });
  const entry = query.get('entry');
  if (entry === 'assistant') await entries.raise('assistant', {});
  if (entry === 'chat') await entries.raise('shortcut', { userInfo: { action: 'ProcessText', text: '' } });
}

/** The service worker keeps what another app has shared. */
async function handleSharedText(id: string, entries: EntriesPageSide): Promise<void> {
  const kept = await caches.open('shared');
  const found = await kept.match(`/shared/${id}`);
  if (!found) return;
  await entries.raise('shared', { text: await found.text() });
  await kept.delete(`/shared/${id}`);
}
