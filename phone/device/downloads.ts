import { randomUUID } from 'node:crypto';
import { access, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DownloadRequest, Downloads } from '../ports/downloads.ts';
import { Emitter } from '../ports/events.ts';
import type { Notices } from '../ports/notices.ts';
import type { DeviceContext } from './context.ts';
import { Refusal } from './downloads/fetchRest.ts';
import { fetchWhole, PAUSES_MS } from './downloads/fetchWhole.ts';
import { SummaryNotice } from './downloads/SummaryNotice.ts';
import { isTask, type Task } from './downloads/Task.ts';
import { tidy } from './downloads/tidy.ts';
import { fileError } from './shared/AppPaths.ts';
import { ForbiddenAddress } from './shared/allowedAddresses.ts';
import { savedState } from './shared/savedState.ts';

const PROGRESS_EVERY_MS = 250;

type Payloads = {
  begin: { id: string; expectedBytes: number };
  progress: { id: string; bytesDownloaded: number; bytesTotal: number };
  done: { id: string };
  error: { id: string; errorCode: number; error: string };
};

/** Large downloads that continue after a restart. Incomplete files are kept in a separate folder. */
export async function createDownloads(
  context: DeviceContext,
  notices: Pick<Notices, 'createChannel' | 'show' | 'remove'>,
  pauses = PAUSES_MS,
): Promise<Downloads> {
  const { config, onClose, ownPorts, appPaths } = context;
  const folder = join(config.dataFolder, 'downloads');
  const saved = await savedState<Task[]>(context, 'downloads', [], (tasks) => tasks.every(isTask));
  await tidy(folder, saved.value);

  const events = new Emitter<Payloads>();
  const runs = new Map<Task, { stop: AbortController; ended: Promise<void> }>();
  const summary = new SummaryNotice(notices);
  let isLogging = false;

  const find = (id: string) => saved.value.find((task) => task.id === id);
  const partOf = (task: Task) => join(folder, task.part);
  const log = (task: Task, text: string) => {
    // The id can be a URL whose query contains a key.
    if (isLogging) console.info(`Download ${task.id.split('?')[0]}: ${text}`);
  };
  const tellProgress = ({ id, bytesDownloaded, bytesTotal }: Task) => {
    events.emit('progress', { id, bytesDownloaded, bytesTotal });
    summary.update(saved.value);
  };

  async function drop(task: Task): Promise<void> {
    saved.value = saved.value.filter((other) => other !== task);
    summary.update(saved.value);
    await rm(partOf(task), { force: true });
  }

  async function end(task: Task): Promise<void> {
    const run = runs.get(task);
    run?.stop.abort();
    const dropped = drop(task);
    await run?.ended;
    await dropped;
    await saved.save();
  }

  async function fetchTask(task: Task, signal: AbortSignal): Promise<void> {
    let hasBegun = false;
    let told = Date.now();
    await fetchWhole(task, partOf(task), {
      ownPorts,
      signal,
      pauses,
      onRetry: (reason) => log(task, `${reason}; trying again`),
      onAway(reason) {
        if (task.state === 'PAUSED') return;
        log(task, `${reason}; trying again now and then`);
        task.state = 'PAUSED';
        summary.update(saved.value);
        events.emit('error', { id: task.id, errorCode: 0, error: reason });
      },
      async onAnswer() {
        task.state = 'DOWNLOADING';
        await saved.save();
        if (!hasBegun) events.emit('begin', { id: task.id, expectedBytes: task.bytesTotal });
        hasBegun = true;
      },
      onWritten() {
        if (Date.now() - told < PROGRESS_EVERY_MS) return;
        told = Date.now();
        tellProgress(task);
      },
    });
  }

  async function putInPlace(task: Task): Promise<void> {
    const target = await appPaths.realBelowRoot(task.destination);
    await access(dirname(target)).catch((error) => {
      throw fileError(error, appPaths.appPath(dirname(target)));
    });
    task.isWhole = true;
    await saved.save();
    await appPaths.moveIntoPlace(partOf(task), target);
    task.bytesDownloaded = task.bytesTotal = (await stat(target)).size;
  }

  async function finish(task: Task, signal: AbortSignal): Promise<void> {
    if (!task.isWhole) await fetchTask(task, signal);
    signal.throwIfAborted();
    await putInPlace(task);
    // State and event change together, because callers that see a finished download don't wait for the event.
    task.state = 'DONE';
    tellProgress(task);
    events.emit('done', { id: task.id });
    log(task, 'done');
  }

  async function run(task: Task, signal: AbortSignal): Promise<void> {
    let failure: { errorCode: number; error: string } | undefined;
    try {
      await finish(task, signal);
    } catch (error) {
      if (!signal.aborted) failure = await giveUp(task, error);
    }
    await saved.save().catch((error) => console.error('The list of downloads could not be saved:', error));
    // Last, because a listener may start the download again at once.
    runs.delete(task);
    if (failure) events.emit('error', { id: task.id, ...failure });
  }

  async function giveUp(task: Task, cause: unknown): Promise<{ errorCode: number; error: string }> {
    const { message } = fileError(cause, task.destination);
    log(task, message);
    task.state = 'PAUSED';
    if (cause instanceof Refusal || cause instanceof ForbiddenAddress) await drop(task);
    else summary.update(saved.value);
    return { errorCode: cause instanceof Refusal ? cause.status : 0, error: message };
  }

  /** Does nothing if the download is running or has ended. */
  async function start(id: string): Promise<void> {
    const task = find(id);
    const waiting = task?.state === 'PAUSED' ? runs.get(task) : undefined;
    // Tries again now instead of after the pause.
    waiting?.stop.abort();
    await waiting?.ended;
    if (!task || find(id) !== task || task.state === 'DONE' || runs.has(task)) return;
    task.state = 'DOWNLOADING';
    const stop = new AbortController();
    runs.set(task, { stop, ended: run(task, stop.signal) });
  }

  onClose(async () => {
    for (const { stop } of runs.values()) stop.abort();
    await Promise.all([...runs.values()].map(({ ended }) => ended));
  });

  return Object.assign(events, {
    async configure(options: Parameters<Downloads['configure']>[0]) {
      isLogging = options.log;
      if (options.notices) await summary.enable(options.group);
    },
    async create({ id, url, destination }: DownloadRequest) {
      await appPaths.realBelowRoot(destination);
      const old = find(id);
      if (old?.url === url && old.destination === destination && old.state !== 'DONE') return;
      if (old) await end(old);
      saved.value.push({
        id,
        url,
        destination,
        state: 'PENDING',
        bytesDownloaded: 0,
        bytesTotal: 0,
        validator: '',
        part: randomUUID(),
        isWhole: false,
      });
      await saved.save();
    },
    async list() {
      return saved.value.map(({ id, state, bytesDownloaded, bytesTotal }) => {
        return { id, state, bytesDownloaded, bytesTotal };
      });
    },
    start,
    resume: start,
    async stop(id: string) {
      const task = find(id);
      if (task) await end(task);
    },
    async release(id: string) {
      const task = find(id);
      // A new download with the same id may have started. It isn't ended.
      if (task?.state === 'DONE') await end(task);
    },
  });
}
