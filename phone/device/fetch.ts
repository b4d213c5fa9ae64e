import { randomUUID } from 'node:crypto';
import type { Fetch, FetchStatus } from '../ports/fetch.ts';
import type { DeviceContext } from './context.ts';
import { BufferedEmitter } from './shared/BufferedEmitter.ts';
import { savedState } from './shared/savedState.ts';

const SHORTEST_MINUTES = 15;
const LONGEST_RUN_MS = 10 * 60_000;
/** The first event waits until the app has shown its first screen. */
const SOONEST_MS = 2000;

export interface DeviceFetch extends Fetch {
  setStatus(status: FetchStatus): void;
  /** Sends the `fetch` event. Resolves when the app has finished or the time is up. */
  raise(): Promise<void>;
  timeOut(): void;
}

interface Run {
  taskId: string;
  limit: NodeJS.Timeout;
  end(): void;
  ended: Promise<void>;
}

/** Only raised while a page is open, even if hidden, because the page does the work. */
export async function createFetch(context: DeviceContext): Promise<DeviceFetch> {
  const { page, onClose } = context;
  /** The time of the last completed fetch. It is saved, because pages are often open for less than the interval. */
  const saved = await savedState(context, 'fetch', { lastWork: 0 }, ({ lastWork }) => Number.isFinite(lastWork));
  // After a restart of the device an open page listens again without calling `configure`.
  const events = new BufferedEmitter<{ fetch: { taskId: string }; timeout: { taskId: string } }>(() => waitForNext());
  let status: FetchStatus = 'available';
  let everyMs = SHORTEST_MINUTES * 60_000;
  let next: NodeJS.Timeout | undefined;
  let run: Run | undefined;

  const waitForNext = () => {
    clearTimeout(next);
    if (run || status !== 'available' || !events.hasListeners('fetch')) return;
    const passed = Date.now() - saved.value.lastWork;
    // Negative if the clock was changed.
    const left = passed < 0 ? 0 : everyMs - passed;
    next = setTimeout(raise, Math.max(left, SOONEST_MS)).unref();
  };
  const raise = () => {
    if (run) return run.ended;
    clearTimeout(next);
    if (!events.hasListeners('fetch')) return Promise.resolve();
    const taskId = randomUUID();
    let end = () => {};
    const ended = new Promise<void>((resolve) => {
      end = resolve;
    });
    run = { taskId, ended, end, limit: setTimeout(timeOut, LONGEST_RUN_MS).unref() };
    events.emit('fetch', { taskId });
    return ended;
  };
  const endRun = (hasWorked: boolean) => {
    if (!run) return;
    clearTimeout(run.limit);
    run.end();
    run = undefined;
    if (!hasWorked) return;
    saved.value.lastWork = Date.now();
    saved.save().catch((error) => console.error('The time of the background fetch could not be saved:', error));
    waitForNext();
  };
  const timeOut = () => {
    const taskId = run?.taskId;
    endRun(true);
    if (taskId) events.emit('timeout', { taskId });
  };
  page.on('detached', () => {
    endRun(false);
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
    async finish(taskId, hasWorked = true) {
      if (run?.taskId === taskId) endRun(hasWorked);
    },
    setStatus(value) {
      status = value;
      waitForNext();
    },
    raise,
    timeOut,
  };
}
