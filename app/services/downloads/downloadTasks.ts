/** The device's download tasks. The tasks for several files of one download are combined into one. */
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { archiveOfTask } from './downloadIds.ts';
import { type DownloadFile, discardArchive, makeFoldersFor } from './downloadSources.ts';

/** "DLMGR_APPS_VoiceChatAppScreen (2/7)" is the second of seven files. */
const MEMBER = /^(.*) \(\d+\/(\d+)\)$/s;

const memberIds = (id: string, count: number) =>
  count === 1 ? [id] : Array.from({ length: count }, (_, index) => `${id} (${index + 1}/${count})`);

/** The id of the download to which a task of the device belongs. */
export const downloadOf = (taskId: string) => MEMBER.exec(taskId)?.[1] ?? taskId;

export async function listDownloads(): Promise<DownloadTask[]> {
  return [...(await membersById())].map(([id, members]) => combine(id, members));
}

export async function findDownload(id: string): Promise<DownloadTask | undefined> {
  const members = (await membersById()).get(id);
  return members && combine(id, members);
}

async function membersById(): Promise<Map<string, DownloadTask[]>> {
  const groups = new Map<string, DownloadTask[]>();
  for (const task of await phone.downloads.list()) {
    const id = downloadOf(task.id);
    groups.set(id, [...(groups.get(id) ?? []), task]);
  }
  return groups;
}

function combine(id: string, members: DownloadTask[]): DownloadTask {
  const expected = Number(MEMBER.exec(members[0]?.id ?? '')?.[2] ?? 1);
  const isAny = (state: DownloadTask['state']) => members.some((task) => task.state === state);
  const sum = (field: 'bytesDownloaded' | 'bytesTotal') => members.reduce((total, task) => total + task[field], 0);
  // A missing task was rejected. It is created again when the download is started again.
  const isComplete = members.length === expected && members.every((task) => task.state === 'DONE');
  const state = isComplete ? 'DONE' : isAny('DOWNLOADING') ? 'DOWNLOADING' : isAny('PENDING') ? 'PENDING' : 'PAUSED';
  const isTotalKnown = members.every((task) => task.bytesTotal > 0);
  return { id, state, bytesDownloaded: sum('bytesDownloaded'), bytesTotal: isTotalKnown ? sum('bytesTotal') : 0 };
}

/** Starts or resumes a download. Files that are complete are kept. */
export async function startDownload(id: string, files: readonly DownloadFile[]): Promise<void> {
  await makeFoldersFor(files);
  const wanted = memberIds(id, files.length);
  const members = (await membersById()).get(id) ?? [];
  for (const other of members.filter((task) => !wanted.includes(task.id))) await phone.downloads.stop(other.id);
  for (const [index, { url, destination }] of files.entries()) {
    const task = members.find((member) => member.id === wanted[index]);
    if (task?.state === 'DONE') continue;
    const taskId = wanted[index] as string;
    await phone.downloads.create({
      id: taskId,
      url,
      destination,
      allowedOverRoaming: true,
      allowedOverMetered: true,
    });
  }
  await resumeDownload(id);
}

const forEachMember = async (id: string, act: (taskId: string) => Promise<void>) => {
  await Promise.all(((await membersById()).get(id) ?? []).map((task) => act(task.id)));
};

export const resumeDownload = (id: string) => forEachMember(id, (taskId) => phone.downloads.resume(taskId));
export const releaseDownload = (id: string) => forEachMember(id, (taskId) => phone.downloads.release(taskId));

/** Cancels a download, and deletes its files. */
export async function stopDownload(id: string): Promise<void> {
  await forEachMember(id, (taskId) => phone.downloads.stop(taskId));
  const name = archiveOfTask(id);
  if (name) await discardArchive(name);
}
