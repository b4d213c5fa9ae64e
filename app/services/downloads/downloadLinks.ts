/** Who hears of a download, and what is done when it is complete: one set of handlers for each, one completion. */
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { messageOf } from '../utils/errors.ts';
import type { DownloadProgress } from './DownloadProgress.ts';
import { downloadOf, findDownload, releaseDownload, stopDownload } from './downloadTasks.ts';

export interface DownloadHandlers {
  /** How alerts call it. */
  title: string;
  report(progress: DownloadProgress, task?: DownloadTask): void;
  /** The work on the finished download. */
  complete(): Promise<unknown>;
  /** Tells the user that this work failed. */
  tellFailure(message: string): void;
  /** In place of the usual alert: the download itself failed. */
  tellLoss?(message: string): void;
}

interface Link extends DownloadHandlers {
  completion?: Promise<void>;
  hasFailed?: boolean;
}

/** The message of every call that a restart of the phone cuts off. */
export const NO_ANSWER = 'The phone did not answer.';

const links = new Map<string, Link>();
let isListening = false;

/**
 * The newest handlers take the place of earlier ones. Done when they are in place and `start` has begun the download,
 * or when a finished one is handled.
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
  // It may have ended while we looked.
  if (link.completion || task?.state === 'DONE') return finish(id, link);
  if (task) link.report(progressOf(task), task);
}

const percentageOf = (task: DownloadTask) => (task.bytesDownloaded / task.bytesTotal) * 100;

function progressOf(task: DownloadTask): DownloadProgress {
  if (task.state === 'PAUSED') return failureOf(task);
  const downloadedPercentage = percentageOf(task);
  // With its last byte a download isn't complete: the file must still reach its place, and be installed.
  return { downloadedPercentage, installing: downloadedPercentage >= 100 };
}

const failureOf = (task?: DownloadTask): DownloadProgress => ({
  downloadedPercentage: task ? percentageOf(task) : 0,
  installing: false,
  failed: true,
});

/** Gives a download up, and tells whoever follows it. */
export async function cancelDownload(id: string): Promise<void> {
  await stopDownload(id);
  links.get(id)?.report(failureOf());
}

/** Whoever comes while a completion runs waits for that one. */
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
  // The phone restarts. The download stays as it is, and whoever asks for it next finishes it.
  if (failure === NO_ANSWER) return link.report({ ...end, failed: true });
  if (failure !== undefined) link.tellFailure(failure);
  // What stays on the list is taken off it by whoever reads it next.
  await releaseDownload(id).catch((error) => console.error('A finished download stays listed:', error));
  link.report(failure === undefined ? end : { ...end, failed: true });
}

function listen(): void {
  if (isListening) return;
  isListening = true;
  phone.downloads.on('begin', ({ id, expectedBytes }) => {
    console.log(`Download ${id.split('?')[0]} begins: ${expectedBytes} bytes`);
  });
  const take = (work: Promise<void>) =>
    work.catch((error) => console.error('A download could not be followed:', error));
  phone.downloads.on('progress', ({ id }) => take(look(downloadOf(id))));
  phone.downloads.on('done', ({ id }) => take(look(downloadOf(id))));
  phone.downloads.on('error', ({ id, errorCode, error }) => take(takeError(id, errorCode, error)));
}

async function look(id: string): Promise<void> {
  const link = links.get(id);
  const task = link && (await findDownload(id));
  if (!task || link.completion) return;
  if (task.state === 'DONE') return finish(id, link);
  if (task.state === 'DOWNLOADING') link.hasFailed = false;
  link.report(progressOf(task), task);
}

async function takeError(taskId: string, errorCode: number, error: string): Promise<void> {
  const id = downloadOf(taskId);
  const link = links.get(id);
  console.error(`Download ${id.split('?')[0]} failed:`, errorCode, error);
  // Several files of one download fail together: the user hears of it once.
  if (!link || link.hasFailed) return;
  link.hasFailed = true;
  const tasks = await phone.downloads.list();
  // A refused file is off the list, and the others are of no use without it.
  if (!tasks.some((task) => task.id === taskId)) await stopDownload(id);
  const left = await findDownload(id);
  link.report(failureOf(left), left);
  // Last: whoever hears of it may start the download again at once.
  if (link.tellLoss) link.tellLoss(error);
  else tellError(link.title, error, errorCode === 0);
}

/** Why servers can't be reached, while the user reads it. */
const onShow = new Set<string>();

/** Without a connection all downloads fail together: that is one piece of news, not one for each. */
function tellError(title: string, reason: string, isForAll: boolean): void {
  if (onShow.has(reason)) return;
  if (isForAll) onShow.add(reason);
  phone.alerts
    .show(t('Download Error'), t('{{name}} could not be downloaded: {{reason}}', { name: title, reason }))
    .catch(console.error)
    .finally(() => onShow.delete(reason));
}
