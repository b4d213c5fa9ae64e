// Shows the phone's notices while no page is open, and leads back to the app when one is pressed. Takes in texts that
// other apps share: an address would hold only short ones.
addEventListener('install', (event) => {
  skipWaiting();
  // Nothing else need wait until this program runs.
  event.addRoutes?.({ condition: { requestMethod: 'GET' }, source: 'network' });
});
addEventListener('activate', (event) => event.waitUntil(clients.claim()));

addEventListener('notificationclick', (event) => {
  event.notification.close();
  event.waitUntil(openApp(event.notification.tag));
});

addEventListener('notificationclose', (event) => {
  event.waitUntil(openPage().then((page) => page?.postMessage({ dismissed: event.notification.tag })));
});

async function openApp(id) {
  const page = await openPage();
  if (!page) return clients.openWindow(`/?notice=${encodeURIComponent(id)}`);
  page.postMessage({ pressed: id });
  return page.focus();
}

async function openPage() {
  const windows = await clients.matchAll({ type: 'window', includeUncontrolled: true });
  const pages = windows.filter((page) => new URL(page.url).pathname === '/');
  // On a large screen the app runs in a frame of its page.
  return pages.find((page) => page.frameType === 'nested') ?? pages[0];
}

const MOST_SHARED = 10;

addEventListener('fetch', (event) => {
  const { method, url } = event.request;
  if (method === 'POST' && new URL(url).pathname === '/share') event.respondWith(keepShared(event.request));
});

// Kept until a page has taken it, which may have to ask the user first.
async function keepShared(request) {
  const form = await request.formData();
  const texts = ['shared-title', 'shared-text', 'shared-address'].map((name) => form.get(name)).filter(Boolean);
  const id = crypto.randomUUID();
  const kept = await caches.open('shared');
  await kept.put(`/shared/${id}`, new Response(texts.join('\n')));
  for (const old of (await kept.keys()).slice(0, -MOST_SHARED)) await kept.delete(old);
  return Response.redirect(`/?shared=${id}`, 303);
}
