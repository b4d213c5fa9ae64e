import { randomUUID } from 'node:crypto';
import type { Fetch, FetchStatus } from '../ports/fetch.ts';
import type { DeviceContext } from './context.ts';
import { Audience } from './shared/audience.ts';

const SHORTEST_MINUTES = 15;
const LONGEST_RUN_MS = 10 * 60_000;

export interface DeviceFetch extends Fetch {
  setStatus(status: FetchStatus): void;
  /** Raises `fetch` now; done once the app has finished it or its time is up. */
  raise(): Promise<void>;
  timeOut(): void;
}

interface Run {
  taskId: string;
  limit: NodeJS.Timeout;
  end(): void;
  ended: Promise<void>;
}

/** Raised while a page is open, also a hidden one: the work it calls for is done there. */
export function createFetch({ page, onClose }: DeviceContext): DeviceFetch {
  // A page that stays open while the device starts anew listens again, and needn't configure it again.
  const events = new Audience<{ fetch: { taskId: string }; timeout: { taskId: string } }>(() => waitForNext());
  let status: FetchStatus = 'available';
  let everyMs = SHORTEST_MINUTES * 60_000;
  let next: NodeJS.Timeout | undefined;
  let run: Run | undefined;

  const waitForNext = () => {
    clearTimeout(next);
    if (!run && status === 'available' && events.hears('fetch')) next = setTimeout(raise, everyMs).unref();
  };
  const raise = () => {
    if (run) return run.ended;
    clearTimeout(next);
    if (!events.hears('fetch')) return Promise.resolve();
    const taskId = randomUUID();
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    run = { taskId, ended, end, limit: setTimeout(timeOut, LONGEST_RUN_MS).unref() };
    events.emit('fetch', { taskId });
    return ended;
  };
  const endRun = () => {
    if (!run) return;
    clearTimeout(run.limit);
    run.end();
    run = undefined;
    waitForNext();
  };
  const timeOut = () => {
    const taskId = run?.taskId;
    endRun();
    if (taskId) events.emit('timeout', { taskId });
  };
  page.on('detached', () => {
    endRun();
    clearTimeout(next);
  });
  onClose(() => {
    clearTimeout(next);
    clearTimeout(run?.limit);
  });

  return {
    on: (event, listener) => events.on(event, listener),
    async configure({ minimumMinutes }) {
      everyMs = Math.max(minimumMinutes, SHORTEST_MINUTES) * 60_000;
      waitForNext();
      return status;
    },
    status: async () => status,
    async finish(taskId) {
      if (run?.taskId === taskId) endRun();
    },
    setStatus(value) {
      status = value;
      waitForNext();
    },
    raise,
    timeOut,
  };
}
