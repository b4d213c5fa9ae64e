// Shows the phone's notices while no page is open, and leads back to the app when one is pressed. It caches nothing.
addEventListener('install', () => skipWaiting());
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
