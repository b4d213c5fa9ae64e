/** Connects downloads with their handlers. Each download has one set of handlers, and is completed once. */
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { NO_ANSWER } from '../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { ask, translateError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import type { DownloadProgress } from './DownloadProgress.ts';
import { downloadOf, findDownload, releaseDownload, stopDownload } from './downloadTasks.ts';

export interface DownloadHandlers {
  /** Title for alerts. */
  title: string;
  report(progress: DownloadProgress, task?: DownloadTask): void;
  /** Called for the finished download, for instance to install it. */
  complete(): Promise<unknown>;
  /** Shows an error of `complete`. */
  tellCompletionError(message: string): void;
  /** Shows an error of the download itself, instead of the default alert. */
  tellDownloadError?(message: string): void;
}

interface Link extends DownloadHandlers {
  completion?: Promise<void>;
  hasFailed?: boolean;
}

const links = new Map<string, Link>();
let isListening = false;

/**
 * Sets the handlers of a download; they replace earlier ones. `start` starts the download. Resolves when it has
 * started, or for a finished download when it is completed.
 */
export async function linkDownload(id: string, handlers: DownloadHandlers, start?: () => Promise<void>): Promise<void> {
  listen();
  const link: Link = Object.assign(links.get(id) ?? {}, handlers);
  links.set(id, link);
  if (link.completion) {
    link.report({ downloadedPercentage: 100, installing: true });
    return link.completion;
  }
  if (start) {
    link.hasFailed = false;
    await start();
  }
  const task = await findDownload(id);
  // It may have finished meanwhile.
  if (link.completion || task?.state === 'DONE') return finish(id, link);
  if (task) link.report(progressOf(task), task);
}

const percentageOf = (task: DownloadTask) => (task.bytesDownloaded / task.bytesTotal) * 100;

function progressOf(task: DownloadTask): DownloadProgress {
  if (task.state === 'PAUSED') return failureOf(task);
  const downloadedPercentage = percentageOf(task);
  // At 100 % the file must still be moved and installed.
  return { downloadedPercentage, installing: downloadedPercentage >= 100 };
}

const failureOf = (task?: DownloadTask): DownloadProgress => ({
  downloadedPercentage: task ? percentageOf(task) : 0,
  installing: false,
  failed: true,
});

/** Cancels a download, and informs its handlers. If it is complete, this waits until it is installed. */
export async function cancelDownload(id: string): Promise<void> {
  await links.get(id)?.completion;
  await stopDownload(id);
  links.get(id)?.report(failureOf());
}

/** Completes the download once. Other callers wait for the same completion. */
function finish(id: string, link: Link): Promise<void> {
  link.completion ??= complete(id, link).finally(() => links.delete(id));
  return link.completion;
}

async function complete(id: string, link: Link): Promise<void> {
  link.report({ downloadedPercentage: 100, installing: true });
  console.log(`completing download for task ${id.split('?')[0]}`);
  const failure = await link.complete().then(
    () => undefined,
    (error) => messageOf(error),
  );
  const end = { downloadedPercentage: 100, installing: false };
  // The device is restarting. The download stays in the list, and is completed later.
  if (failure === NO_ANSWER) return link.report({ ...end, failed: true });
  if (failure !== undefined) link.tellCompletionError(translateError(failure));
  // If this fails, the entry is removed when the list is read next.
  await releaseDownload(id).catch((error) => console.error('A finished download stays listed:', error));
  link.report(failure === undefined ? end : { ...end, failed: true });
}

function listen(): void {
  if (isListening) return;
  isListening = true;
  phone.downloads.on('begin', ({ id, expectedBytes }) => {
    console.log(`Download ${id.split('?')[0]} begins: ${expectedBytes} bytes`);
  });
  const logErrors = (work: Promise<void>) =>
    work.catch((error) => console.error('A download could not be followed:', error));
  phone.downloads.on('progress', ({ id }) => logErrors(updateFromTask(downloadOf(id))));
  phone.downloads.on('done', ({ id }) => logErrors(updateFromTask(downloadOf(id))));
  phone.downloads.on('error', ({ id, errorCode, error }) => logErrors(handleError(id, errorCode, error)));
}

async function updateFromTask(id: string): Promise<void> {
  const link = links.get(id);
  const task = link && (await findDownload(id));
  if (!task || link.completion) return;
  if (task.state === 'DONE') return finish(id, link);
  if (task.state === 'DOWNLOADING') link.hasFailed = false;
  link.report(progressOf(task), task);
}

async function handleError(taskId: string, errorCode: number, error: string): Promise<void> {
  const id = downloadOf(taskId);
  const link = links.get(id);
  console.error(`Download ${id.split('?')[0]} failed:`, errorCode, error);
  // If several files of a download fail, the user sees only one error.
  if (!link || link.hasFailed) return;
  link.hasFailed = true;
  const tasks = await phone.downloads.list();
  // A rejected file is no longer in the list, and the other files are useless without it. A download of which nothing has
  // arrived is gone from all screens, so it must not go on by itself when the user has long chosen another way.
  const { bytesDownloaded = 0 } = (await findDownload(id)) ?? {};
  if (!bytesDownloaded || !tasks.some((task) => task.id === taskId)) await stopDownload(id);
  const left = await findDownload(id);
  link.report(failureOf(left), left);
  // Called last, because the handler may start the download again immediately.
  const reason = translateError(error);
  if (link.tellDownloadError) link.tellDownloadError(reason);
  else tellError(link.title, reason, errorCode === 0);
}

/** Reasons for which an alert is open. */
const shownReasons = new Set<string>();

/** Without a connection all downloads fail for the same reason, so only one alert is shown. */
function tellError(title: string, reason: string, affectsAll: boolean): void {
  if (shownReasons.has(reason)) return;
  if (affectsAll) shownReasons.add(reason);
  ask('Download Error', '{{name}} could not be downloaded: {{reason}}', undefined, { pieces: { name: title, reason } })
    .catch(console.error)
    .finally(() => shownReasons.delete(reason));
}
