import type { Locator, Page } from 'playwright-core';

/** After this time the next dialog or card is there. */
const GAP_MS = 250;

/** A double tap with a finger. The app sees both taps 250 ms apart, however busy it is. */
export async function tapTwice(target: Locator): Promise<void> {
  await target.click({ trial: true });
  const { x = 0, y = 0, width = 0, height = 0 } = (await target.boundingBox()) ?? {};
  await tapTwiceAt(target.page(), x + width / 2, y + height / 2);
}

export async function tapTwiceAt(page: Page, x: number, y: number): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  const now = Date.now();
  for (const at of [now, now + GAP_MS]) {
    const timestamp = at / 1000;
    await Promise.all([
      browser.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }], timestamp }),
      browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp }),
    ]);
    await page.waitForTimeout(GAP_MS);
  }
  await browser.detach();
}
