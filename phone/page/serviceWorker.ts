/** Outlasts the page: shows notices, and takes in texts that other apps share. */
export async function serviceWorker(): Promise<ServiceWorkerRegistration | undefined> {
  await navigator.serviceWorker?.register('/service-worker.js').catch(() => undefined);
  return (await navigator.serviceWorker?.getRegistration()) && navigator.serviceWorker.ready;
}
