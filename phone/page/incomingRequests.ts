import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';
import { sharedTextIn } from '../ports/entries.ts';
import type { EntriesPageSide, NoticesPageSide } from '../ports/pageSide.ts';

const REQUEST_EVENT = 'veyra-arrival';
/** Sends a request to a page that is already open. `search` has the form of a URL's query. */
const dispatchRequest = (page: Window | null, search: string) =>
  page?.dispatchEvent(new CustomEvent(REQUEST_EVENT, { detail: search }));

const ASSISTANT = '?entry=assistant';
const ASSISTANT_KEY = 'F2';
/** `index.html` places it. */
const BUTTON = 'assistant';
/** The launch that opened this window is reported too, and is ignored. */
const FIRST_START_MS = 2000;

/** Handles pressed notices, texts shared from other apps, shortcuts of the app's icon, and the assistant's key. */
export async function handleIncomingRequests(
  entries: EntriesPageSide,
  notices: NoticesPageSide,
  alerts: Alerts,
): Promise<void> {
  addEventListener(REQUEST_EVENT, (event) => {
    const query = new URLSearchParams((event as CustomEvent<string>).detail);
    handleLaunch(query, entries, alerts).catch(console.warn);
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
  const query = new URLSearchParams(search);
  const notice = query.get('notice');
  if (notice) await notices.pressed(notice);
  // Otherwise the device would have led to the page that asks the user.
  await shareText(sharedTextIn(query), entries);
  await handleQuery(query, entries);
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
  // The one of the page before a reload, which could not remove it.
  outside.getElementById(BUTTON)?.remove();
  const button = outside.createElement('button');
  button.id = BUTTON;
  button.title = `${label} (${ASSISTANT_KEY})`;
  button.ariaLabel = label;
  button.onclick = () => {
    self.focus();
    dispatchRequest(self, ASSISTANT);
  };
  outside.body.append(button);
  return () => button.remove();
}

/** A link on any page can launch the installed app. The open page stays, because it may be at work. */
async function handleLaunch(query: URLSearchParams, entries: EntriesPageSide, alerts: Alerts): Promise<void> {
  const text = sharedTextIn(query);
  const buttons = [{ text: t('Cancel'), style: 'cancel' as const }, { text: t('Continue') }];
  const ask = () => alerts.show(t('Another page opened Veyra'), t('Continue if that was your wish.'), buttons);
  if (text && (await ask()) === 1) await shareText(text, entries);
  await handleQuery(query, entries);
}

async function shareText(text: string, entries: EntriesPageSide): Promise<void> {
  if (text) await entries.raise('shared', { text });
}

async function handleQuery(query: URLSearchParams, entries: EntriesPageSide): Promise<void> {
  const sharedId = query.get('shared');
  if (sharedId) await handleSharedText(sharedId, entries);
  const entry = query.get('entry');
  if (entry === 'assistant') await entries.raise('assistant', {});
  if (entry === 'chat') await entries.raise('shortcut', { userInfo: { action: 'ProcessText', text: '' } });
}

/** The service worker keeps what another app has shared. */
async function handleSharedText(id: string, entries: EntriesPageSide): Promise<void> {
  const kept = await caches.open('shared');
  const found = await kept.match(`/shared/${id}`);
  if (!found) return;
  await shareText(await found.text(), entries);
  await kept.delete(`/shared/${id}`);
}
