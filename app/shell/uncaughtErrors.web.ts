type Handler = (error: Error | undefined, isFatal: boolean) => void;

/** Browsers report this if a layout needs another pass. */
const HARMLESS = /^ResizeObserver loop/;

/** Uncaught errors are fatal. Unhandled rejections of promises are not. */
export function onUncaughtError(handle: Handler): void {
  addEventListener('error', ({ error, message }) => {
    if (!HARMLESS.test(message)) handle(error, true);
  });
  addEventListener('unhandledrejection', ({ reason }) => handle(reason, false));
}
