type Handler = (error: Error | undefined, isFatal: boolean) => void;

/** The browser's way of saying that a layout took one more round. */
const HARMLESS = /^ResizeObserver loop/;

/** An error that ends a step of the interface is fatal, a promise that nobody awaited isn't. */
export function onUncaughtError(handle: Handler): void {
  addEventListener('error', ({ error, message }) => {
    if (!HARMLESS.test(message)) handle(error, true);
  });
  addEventListener('unhandledrejection', ({ reason }) => handle(reason, false));
}
