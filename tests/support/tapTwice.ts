import type { Locator, Page } from 'playwright-core';

const GAP_MS = 250;
/** The second tap arrives late, as on a slow computer. Then the next dialog, card or item is there. */
const LATE_MS = 400;

/** A double tap with a finger. By their time stamps, the taps are 250 ms apart. */
export async function tapTwice(target: Locator): Promise<void> {
  // Waits until it can be pressed. For the app, a trial click would be the first tap.
  await target.and(target.page().locator(':not([aria-disabled=true])')).hover();
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
  await tapTwiceAt(target.page(), x + width / 2, y + height / 2);
}

export async function tapTwiceAt(page: Page, x: number, y: number): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const tap = (at: number) =>
    Promise.all([
      browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }], timestamp: at / 1000 }),
      browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: at / 1000 }),
    ]);
  const now = Date.now();
  await tap(now);
  await page.waitForTimeout(LATE_MS);
  await tap(now + GAP_MS);
  await page.waitForTimeout(GAP_MS);
  await browser.detach();
}
