import { setTimeout as wait } from 'node:timers/promises';
import type { Browser, Page, Request } from 'playwright-core';
import { type AllowedAddresses, settleAllowed } from '../shared/allowedAddresses.ts';
import { FilteringProxy } from './FilteringProxy.ts';

const LONGEST_MS = 60_000;
/** After this time the page is read even if it is still loading. */
const LONGEST_LOADING_MS = 15_000;
const SETTLED_MS = 200;
const LONGEST_HTML = 30_000_000;
/** HTTP errors start with this status. */
const FAILED = 400;
const ERROR_PAGE = 'chrome-error:';
/** The browser's message for files that it doesn't display. */
const DOWNLOAD = 'Download is starting';
/** Files that the browser displays, but that contain no text. */
const FILE_TYPE = /^(application\/pdf|image\/|audio\/|video\/)/;

/** Turns off everything that would bypass the proxy or contact the browser's vendor. */
const SWITCHES = [
  '--disable-quic',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  '--webrtc-ip-handling-policy=disable_non_proxied_udp',
  '--force-webrtc-ip-handling-policy',
];

export interface PageToRead {
  /** Path of the browser's program. */
  browser: string;
  allowed: AllowedAddresses;
  waitMs: number;
  until?: string;
}

/** Uses a new browser without any data, and closes it afterwards. */
export async function readPage(url: string, wanted: PageToRead): Promise<string> {
  const { browser: program, waitMs, until } = wanted;
  const tooLong = AbortSignal.timeout(LONGEST_MS);
  const proxy = await FilteringProxy.open(await settleAllowed(new URL(url), wanted.allowed));
  let browser: Browser | undefined;
  /** The current address after redirects, with the server's answer. */
  let address = url;
  let status = 0;
  let type = '';
  const close = () => browser?.close();
  try {
    const { chromium } = await import('playwright-core');
    browser = await chromium.launch({
      executablePath: program,
      args: SWITCHES,
      // The sandbox doesn't work for the root user.
      chromiumSandbox: process.getuid?.() !== 0,
      proxy: { server: proxy.address },
    });
    tooLong.addEventListener('abort', close);
    tooLong.throwIfAborted();
    const page = await newPage(browser);
    page.on('request', (request) => {
      if (isOfPage(request)) address = request.url();
    });
    page.on('response', (response) => {
      if (!isOfPage(response.request())) return;
      status = response.status();
      type = response.headers()['content-type'] ?? '';
    });
    await page.goto(url, { waitUntil: 'domcontentloaded', timeout: LONGEST_MS });
    if (FILE_TYPE.test(type)) throw new Error(DOWNLOAD);
    const late = whole(page, waitMs, tooLong);
    await (until ? Promise.race([late, shown(page, until)]) : late);
    const html = await htmlOf(page);
    // A script of the page has opened an address that can't be loaded.
    if (page.url().startsWith(ERROR_PAGE)) throw new Error('The browser shows an error of its own');
    if (status < FAILED) return html;
  } catch (error) {
    const { host } = new URL(address);
    if (tooLong.aborted) throw new Error(`${host} took too long`);
    throw proxy.failures.get(host) ?? readableError(error, host);
  } finally {
    tooLong.removeEventListener('abort', close);
    await close();
    proxy.close();
  }
  throw new Error(`${new URL(address).host} has no such page, or does not give it (${status})`);
}

/** Whether the request is for the page itself and not for a frame or resource. */
const isOfPage = (request: Request) => request.isNavigationRequest() && !request.frame().parentFrame();

/** Shortens the library's very long messages. */
function readableError(error: unknown, host: string): Error {
  console.warn('A page could not be read:', error);
  const { message } = error as Error;
  if (message.includes(DOWNLOAD)) return new Error(`${host} gives a file, not a page`);
  const [code] = /ERR_\w+/.exec(message) ?? [];
  return new Error(`${host} could not be read${code ? ` (${code})` : ''}`);
}

async function whole(page: Page, waitMs: number, signal: AbortSignal): Promise<void> {
  await page.waitForLoadState('load', { timeout: LONGEST_LOADING_MS }).catch(() => {});
  await wait(waitMs, undefined, { signal });
}

/** Waits a little longer, because the text around the element appears with it. */
async function shown(page: Page, selector: string): Promise<void> {
  await page.waitForSelector(selector, { state: 'attached', timeout: LONGEST_MS });
  await wait(SETTLED_MS);
}

async function newPage(browser: Browser): Promise<Page> {
  const { userAgent } = await (await browser.newBrowserCDPSession()).send('Browser.getVersion');
  const context = await browser.newContext({
    acceptDownloads: false,
    // Without "Headless", because some sites refuse such browsers.
    userAgent: userAgent.replace('Headless', ''),
  });
  return context.newPage();
}

/** Tries again if the page is just opening another one. */
async function htmlOf(page: Page): Promise<string> {
  const read = async () => (await page.content()).slice(0, LONGEST_HTML);
  return read().catch(async () => {
    await page.waitForLoadState('domcontentloaded');
    return read();
  });
}
