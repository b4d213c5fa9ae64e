/*
 * Runs jobs that lie as files in a folder, on three paths: a single job by its id, a batch of ids,
 * and a background loop that takes pending jobs from one folder until none is left. All three go
 * through `run`, where JobRuns puts them in order and joins calls for the same job. `closing`
 * stops all of them, while `batch` and `background` stop one path each. The background folder is
 * saved, so its jobs go on some time after a start or after the page has gone.
 */
import { readdir } from 'node:fs/promises';
import type { CTranslate2 } from '../ports/CTranslate2.ts';
import type { Notices } from '../ports/notices.ts';
import type { Path } from '../ports/paths.ts';
import type { TaskMgr } from '../ports/TaskMgr.ts';
import type { DeviceContext } from './context.ts';
import type { Engine } from './LlamaCpp/Engine.ts';
import { checkFileName, fileError, normalisePath } from './shared/AppPaths.ts';
import { savedState } from './shared/savedState.ts';
import { JobFile } from './TaskMgr/JobFile.ts';
import { JobRuns } from './TaskMgr/JobRuns.ts';
import { runJob } from './TaskMgr/runJob.ts';

/** Leaves the time after a start to the page. */
const RESUMED_AFTER_MS = 10_000;
const NOTICE = {
  id: 'veyra-background-tasks',
  channelId: 'veyra-taskmgr',
  category: 'tasks',
  title: 'Veyra is working on her tasks',
};

export async function createTaskMgr(
  context: DeviceContext,
  engine: Engine,
  translator: CTranslate2,
  notices: Pick<Notices, 'show' | 'remove'>,
): Promise<TaskMgr> {
  const { appPaths, page, onClose } = context;
  /** The folder whose jobs run automatically, also after a restart. "" while this is off. */
  const automatic = await savedState(context, 'tasks', { folder: '' }, ({ folder }) => typeof folder === 'string');
  const runs = new JobRuns();
  const closing = new AbortController();
  // An aborted signal can't be reset, so a kill puts a new controller here. Otherwise each later
  // batch would stop before its first job.
  let batch = new AbortController();
  let background = new AbortController();
  /** The folder that is looked through next. */
  let wanted: Path | undefined;
  let isWorking = false;

  const run = async (folder: Path, id: string, ...signals: AbortSignal[]) => {
    const work = async (signal: AbortSignal) => {
      const file = new JobFile(appPaths, await appPaths.real(folder), id);
      await runJob(file, { engine, appPaths, translator }, signal);
    };
    // Nothing is awaited before this call, so that jobs run in the order of the calls.
    await runs.run(`${normalisePath(folder)}/${checkFileName(id)}`, work, [closing.signal, ...signals]);
  };

  const pendingIds = async (folder: Path) => {
    const pending = `${folder}/pending`;
    const entries = await readdir(await appPaths.real(pending), { withFileTypes: true }).catch((error) => {
      // It was deleted with its tasks.
      if (error.code === 'ENOENT') return [];
      throw fileError(error, pending);
    });
    const files = entries.filter((entry) => entry.isFile());
    // Sorted as text, so "10.json" comes before "2.json".
    return files.map(({ name }) => name).sort();
  };

  /** Runs pending jobs until none is left that can run. */
  const workOff = async (folder: Path, signal: AbortSignal) => {
    // Without this, a job that fails before its file is moved would be picked again in each round.
    // The set lasts for one call, so a later start tries the job again.
    const passedOver = new Set<string>();
    while (!signal.aborted) {
      // `chatOpens` also aborts the job. Its file then stays pending, and the next round waits
      // here and finds it again.
      const chatOpens = await engine.openChats.waitForNone(signal);
      const id = (await pendingIds(folder)).find((name) => !passedOver.has(name));
      if (id === undefined) return;
      await run(folder, id, signal, chatOpens).catch((error) => {
        console.error(`The task ${id} was passed over:`, error);
        passedOver.add(id);
      });
    }
  };

  const workInBackground = async () => {
    if (isWorking) return;
    isWorking = true;
    while (wanted) {
      const folder = wanted;
      // Cleared before the work, so that a folder set in the meantime is noticed and makes the
      // loop go round again.
      wanted = undefined;
      await workOff(folder, background.signal).catch(console.error);
    }
    isWorking = false;
  };

  const cancel = () => {
    // The loop would otherwise go on with a folder that was waiting for its turn.
    wanted = undefined;
    background.abort();
    background = new AbortController();
  };

  const rememberFolder = async (folder: Path) => {
    automatic.value = { folder };
    await automatic.save().catch((error) => console.error('A restart will not go on with the tasks:', error));
  };
  const workSoon = (folder: Path) => {
    wanted = folder;
    void workInBackground();
  };
  const resume = () => automatic.value.folder && workSoon(automatic.value.folder);
  let resuming = setTimeout(resume, RESUMED_AFTER_MS).unref();
  page.on('detached', () => {
    clearTimeout(resuming);
    // Another page begins with them itself, when no chat is open.
    resuming = setTimeout(() => page.attached || resume(), RESUMED_AFTER_MS).unref();
  });

  onClose(() => {
    clearTimeout(resuming);
    cancel();
    batch.abort();
    closing.abort();
  });

  return {
    executeTaskId: (folder, id) => run(folder, id),

    async executeTaskQueueWidget(folder, ids) {
      // Taken before the first await, so that a kill while the notice appears still stops this
      // batch.
      const { signal } = batch;
      await notices.show(NOTICE);
      try {
        // Null stands for what is pending now; jobs added later aren't included. "a,,b" gives a
        // and b, and an empty text gives none.
        for (const id of ids === null ? await pendingIds(folder) : ids.split(',').filter(Boolean)) {
          if (signal.aborted) break;
          await run(folder, id, signal).catch((error) => console.error(`The task ${id} was passed over:`, error));
        }
      } finally {
        await notices.remove(NOTICE.id);
      }
    },
    async killTaskQueueWidget() {
      batch.abort();
      batch = new AbortController();
    },

    async kickOffBackgroundTaskQueue(folder) {
      // The work begins before the folder is saved, so a slow or failed save doesn't hold it up.
      workSoon(folder);
      await rememberFolder(folder);
    },
    async cancelBackgroundTasksQueue() {
      cancel();
      await rememberFolder('');
    },
  };
}
