import type { Pages } from '../ports/pages.ts';
import type { DeviceContext } from './context.ts';
import { findBrowser } from './pages/findBrowser.ts';
import type { PagesProcess } from './pages/pages.child.ts';
import type { PageToRead } from './pages/readPage.ts';
import { checkedAddress } from './shared/reach.ts';
import { WorkerProcess } from './shared/WorkerProcess.ts';

const WAIT_MS = 5000;
/** A reading ends by itself a little earlier, unless a page has brought its process to a halt. */
const LONGEST_MS = 70_000;
/** The process stays so long for the next page, which then comes half a second sooner. */
const IDLE_MS = 60_000;

/** Pages are read in a process of their own: some send more than it can take. */
export function createPages({ ownPorts, page, onClose }: DeviceContext): Pages {
  const reader = new WorkerProcess<PagesProcess>('pages.child', new Set());
  const closing = new AbortController();
  let last: Promise<unknown> = Promise.resolve();
  let idle: NodeJS.Timeout | undefined;
  onClose(async () => {
    closing.abort();
    await last;
    clearTimeout(idle);
    await reader.end();
  });

  async function readAlone(url: string, wanted: PageToRead, ended: AbortSignal): Promise<string> {
    ended.throwIfAborted();
    clearTimeout(idle);
    const stop = () => void reader.call('stop').catch(() => {});
    ended.addEventListener('abort', stop);
    const stuck = setTimeout(() => reader.end(), LONGEST_MS);
    try {
      return await reader.call('readPage', url, wanted);
    } catch (error) {
      throw reader.isRunning ? error : new Error(`${new URL(url).host} could not be read`);
    } finally {
      clearTimeout(stuck);
      ended.removeEventListener('abort', stop);
      idle = setTimeout(() => reader.end(), IDLE_MS).unref();
    }
  }

  return {
    async read(url, { waitMs = WAIT_MS, until, publicOnly, signal } = {}) {
      const reach = { ownPorts, publicOnly };
      checkedAddress(url, reach);
      const browser = findBrowser();
      if (!browser) {
        throw new Error('Reading web pages needs Chromium, Chrome or Edge on this computer, and none was found');
      }
      const gone = new AbortController();
      const forget = page.on('detached', () => gone.abort());
      const ended = AbortSignal.any([closing.signal, gone.signal, ...(signal ? [signal] : [])]);
      // One browser at a time.
      const html = last.then(() => readAlone(url, { browser, reach, waitMs, until }, ended));
      last = html.catch(() => {}).finally(forget);
      const stopped = new Promise<never>((_, reject) => {
        ended.addEventListener('abort', () => reject(new Error('The page is no longer wanted')), { once: true });
      });
      return Promise.race([html, stopped]);
    },
  };
}
