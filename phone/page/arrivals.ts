import type { EntriesPageSide, NoticesPageSide } from '../ports/pageSide.ts';

/** What the address of this page brings: a pressed notice, text shared from another app, a shortcut of its icon. */
export async function takeArrivals(entries: EntriesPageSide, notices: NoticesPageSide): Promise<void> {
  const query = new URLSearchParams(location.search);
  if (!query.size) return;
  // Taken once: a reload must not bring it again.
  history.replaceState(history.state, '', location.pathname);

  const notice = query.get('notice');
  if (notice) await notices.pressed(notice);
  const sharedId = query.get('shared');
  if (sharedId) await takeShared(sharedId, entries);
  // An app that was installed earlier still brings short texts in its address.
  const shared = ['shared-title', 'shared-text', 'shared-address'].map((name) => query.get(name)).filter(Boolean);
  if (shared.length) await entries.raise('shared', { text: shared.join('\n') });
  const entry = query.get('entry');
  if (entry === 'assistant') await entries.raise('assistant', {});
  if (entry === 'chat') await entries.raise('shortcut', { userInfo: { action: 'ProcessText', text: '' } });
}

/** The service worker keeps what another app has shared. */
async function takeShared(id: string, entries: EntriesPageSide): Promise<void> {
  const kept = await caches.open('shared');
  const found = await kept.match(`/shared/${id}`);
  if (!found) return;
  await entries.raise('shared', { text: await found.text() });
  await kept.delete(`/shared/${id}`);
}
