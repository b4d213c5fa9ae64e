/*
 * Starts the app and a browser, opens the page seven times at each of two processor speeds, and
 * prints the best and the median time. A script inside the page records the moment in a global
 * variable, which the measuring code waits for and reads. Browser and app are closed even if a run
 * fails.
 */
import { type Browser, chromium } from 'playwright-core';
import { findBrowser } from '../../phone/device/pages/findBrowser.ts';
import { RunningApp } from '../../tests/support/app.ts';

const RUNS = 7;
const FIRST_SCREEN = `document.querySelector('[data-testid$="Screen"]')?.textContent`;
/** Records when the first screen is painted. */
const WATCH = `requestAnimationFrame(function look() {
  if (!${FIRST_SCREEN}) requestAnimationFrame(look);
  else requestAnimationFrame(() => setTimeout(() => { globalThis.usableAfter = performance.now(); }));
})`;

/**
 * Measures the time from opening the page to the first usable screen, with an empty cache, at normal speed and four
 * times slower.
 */
export async function benchStart(): Promise<void> {
  const app = await RunningApp.start();
  const browser = await chromium.launch({ executablePath: findBrowser() });
  try {
    for (const slowdown of [1, 4]) {
      const times: number[] = [];
      for (let run = 0; run < RUNS; run++) times.push(await startOnce(browser, app.address, slowdown));
      times.sort((a, b) => a - b);
      // Index 3 of the seven sorted times is the middle one.
      const [best = 0, median = 0] = [times[0], times[RUNS >> 1]];
      console.log(
        `First usable screen, processor ÷ ${slowdown}: ${best.toFixed(0)} ms, median ${median.toFixed(0)} ms`,
      );
    }
  } finally {
    await browser.close();
    await app.close();
  }
}

async function startOnce(browser: Browser, address: string, slowdown: number): Promise<number> {
  // A new context for each run shares no cache with earlier ones.
  const context = await browser.newContext({ viewport: { width: 412, height: 915 }, hasTouch: true, isMobile: true });
  const page = await context.newPage();
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
  // Has to be registered before the page is opened, so that it watches from the beginning.
  await page.addInitScript(WATCH);
  await page.goto(address, { waitUntil: 'commit' });
  await page.waitForFunction(() => 'usableAfter' in globalThis);
  // The recorded value counts from the start of the navigation, so no start time is subtracted.
  const time = Number(await page.evaluate('usableAfter'));
  await context.close();
  return time;
}
