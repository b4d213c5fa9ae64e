import { phone } from '../../../phone/ports/phone.ts';
import { TASK_MGR_PATH } from '../../config/folders.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { messageOf } from '../utils/errors.ts';
import { sleep } from '../utils/values.ts';
import { withMovedPaths } from './movedPaths.ts';
import type { TaskRecord } from './TaskRecord.ts';
import {
  listTaskIds,
  parseTask,
  readTask,
  readTasks,
  resultOf,
  TASK_FOLDERS,
  TASK_STATES,
  type TaskState,
  taskPath,
  writeTask,
} from './taskFiles.ts';
import { TASKER_INFER_TASK_ID_PREFIX } from './taskIds.ts';

/** So that the screen can draw between two steps. */
const DRAWING_MS = 100;

type OnProgress = (text: string) => unknown;

/** Model jobs that need no user: each is one file, and the folder it lies in is its state. */
export class TaskMgrService {
  private static readonly pauses = new Set<symbol>();

  /** False while somebody keeps background work away. */
  static get backgroundTasksEnabled(): boolean {
    return TaskMgrService.pauses.size === 0;
  }

  /** Keeps background work away until the returned function is called. */
  static pauseBackgroundTasks(): () => void {
    const pause = Symbol('pause');
    TaskMgrService.pauses.add(pause);
    return () => {
      TaskMgrService.pauses.delete(pause);
    };
  }

  // With a prefix, these give only the tasks of one owner.

  static getPendingTasks(prefix?: string): Promise<TaskRecord[]> {
    return readTasks('pending', prefix);
  }

  /** Each has a result that `resultOf` can read. One without counts as failed from now on, so that it can be retried. */
  static async getCompletedTasks(prefix?: string): Promise<TaskRecord[]> {
    const tasks = await readTasks('completed', prefix);
    const unreadable = tasks.filter((task) => resultOf(task) === undefined);
    for (const task of unreadable) await failCompletedTask(task);
    return tasks.filter((task) => !unreadable.includes(task));
  }

  static getFailedTasks(prefix?: string): Promise<TaskRecord[]> {
    return readTasks('failed', prefix);
  }

  static getPendingTaskIds(prefix?: string): Promise<string[]> {
    return listTaskIds('pending', prefix);
  }

  static getCompletedTaskIds(prefix?: string): Promise<string[]> {
    return listTaskIds('completed', prefix);
  }

  static getFailedTaskIds(prefix?: string): Promise<string[]> {
    return listTaskIds('failed', prefix);
  }

  static getTaskerQueuedTasks(): Promise<TaskRecord[]> {
    return TaskMgrService.getPendingTasks(TASKER_INFER_TASK_ID_PREFIX);
  }

  static findPendingTaskById(id: string): Promise<TaskRecord | null> {
    return readTask('pending', id).catch(() => null);
  }

  static findCompletedTaskById(id: string): Promise<TaskRecord> {
    return readTask('completed', id);
  }

  static addCompletedTask(task: TaskRecord): Promise<void> {
    return writeTask('completed', task);
  }

  static addFailedTask(task: TaskRecord): Promise<void> {
    return writeTask('failed', task);
  }

  /**
   * Takes the place of a pending task of the same id. Nothing happens while an earlier run waits to be collected or has
   * failed with the same model.
   */
  static async queueTask(task: TaskRecord, runNow = false): Promise<void> {
    if ((await isInTheWay('completed', task)) || (await isInTheWay('failed', task))) return;
    await writeTask('pending', task);
    if (runNow) await TaskMgrService.executeTask(task.id);
  }

  /** The failed task waits again for its turn. */
  static async retryTask({ id }: Pick<TaskRecord, 'id'>): Promise<void> {
    try {
      if (!(await phone.files.exists(taskPath('failed', id)))) return;
      const { error, ...task } = await readTask('failed', id);
      if (task.type === 'infer') task.inputJSON = JSON.stringify(withMovedPaths(JSON.parse(task.inputJSON)));
      await writeTask('failed', task);
      await phone.files.move(taskPath('failed', id), taskPath('pending', id));
    } catch (error) {
      console.error(`The task ${id} could not be retried:`, messageOf(error));
    }
  }

  /** Done when the task has completed or failed. */
  static executeTask(id: string): Promise<void> {
    return phone.TaskMgr.executeTaskId(TASK_MGR_PATH, id);
  }

  static executeTasks(ids: string[], onProgress?: OnProgress): Promise<void> {
    return executeBatch(ids, onProgress);
  }

  static executeAllTasks(onProgress?: OnProgress): Promise<void> {
    return executeBatch(null, onProgress);
  }

  /** The phone then runs pending tasks by itself, when no chat needs it. */
  static async kickOffBackgroundTaskQueue(): Promise<void> {
    if (await UserSettingsService.getSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE)) return;
    await phone.TaskMgr.kickOffBackgroundTaskQueue(TASK_MGR_PATH);
  }

  static cancelBackgroundTasksQueue(): Promise<void> {
    return phone.TaskMgr.cancelBackgroundTasksQueue();
  }

  /** Runs pending summaries, as many as `max`, until somebody wants the phone. */
  static async runBackgroundTaskQueue(max = 10): Promise<void> {
    if (!TaskMgrService.backgroundTasksEnabled) return;
    const tasks = await TaskMgrService.getPendingTasks();
    for (const { id } of tasks.filter(({ type }) => type === 'summarise').slice(0, max)) {
      if (!TaskMgrService.backgroundTasksEnabled) return;
      await TaskMgrService.executeTask(id);
    }
  }

  /** Whatever its state. */
  static async removeTask(id: string): Promise<void> {
    await Promise.all(TASK_STATES.map((state) => phone.files.delete(taskPath(state, id))));
  }

  /** So that the same task can be queued again. */
  static forgetFailure(id: string): Promise<void> {
    return phone.files.delete(taskPath('failed', id));
  }

  /** Removes the pending tasks of one owner, with what is left of their earlier runs. */
  static async removePendingTasks(prefix: string): Promise<void> {
    await Promise.all((await TaskMgrService.getPendingTaskIds(prefix)).map(TaskMgrService.removeTask));
  }

  /** Removes all tasks of one owner, whatever became of them. */
  static async removeTasks(prefix: string): Promise<void> {
    const ids = await Promise.all(TASK_STATES.map((state) => listTaskIds(state, prefix)));
    await Promise.all([...new Set(ids.flat())].map(TaskMgrService.removeTask));
  }

  /** This and the next three never fail: what can't be deleted is logged. */
  static async deleteAllTasks(): Promise<void> {
    for (const state of TASK_STATES) await emptyFolder(state);
  }

  static deletePendingTasks(): Promise<void> {
    return emptyFolder('pending');
  }

  static deleteCompletedTasks(): Promise<void> {
    return emptyFolder('completed');
  }

  static deleteFailedTasks(): Promise<void> {
    return emptyFolder('failed');
  }
}

/** What can't be read has no result and can't be retried: the task that follows may take its place. */
async function isInTheWay(state: TaskState, task: TaskRecord): Promise<boolean> {
  const path = taskPath(state, task.id);
  if (!(await phone.files.exists(path))) return false;
  const text = await phone.files.readText(path);
  try {
    const earlier = parseTask(task.id, text);
    if (state === 'completed' || !failedWithAnotherModel(earlier, task)) return true;
  } catch {
    // It goes.
  }
  await phone.files.delete(path);
  return false;
}

function failedWithAnotherModel(earlier: TaskRecord, task: TaskRecord): boolean {
  const { modelPath } = JSON.parse(earlier.inputJSON);
  return Boolean(modelPath) && modelPath !== JSON.parse(task.inputJSON).modelPath;
}

async function failCompletedTask({ outputJSON, ...task }: TaskRecord): Promise<void> {
  console.error(`The task ${task.id} has no readable result`);
  await writeTask('completed', { ...task, error: 'The result of this task can not be read.' });
  await phone.files.move(taskPath('completed', task.id), taskPath('failed', task.id));
}

/** Null for all that are pending. */
async function executeBatch(ids: string[] | null, onProgress?: OnProgress): Promise<void> {
  const resume = TaskMgrService.pauseBackgroundTasks();
  try {
    const apps = await UserSettingsService.getEnabledApps();
    if (apps.includes('BackgroundInferenceAppScreen')) {
      await phone.TaskMgr.executeTaskQueueWidget(TASK_MGR_PATH, ids?.join(',') ?? null);
      return;
    }
    const all = ids ?? (await TaskMgrService.getPendingTasks()).map(({ id }) => id);
    for (const [index, id] of all.entries()) {
      if (onProgress) {
        onProgress(`Executing tasks... ${index + 1}/${all.length}`);
        await sleep(DRAWING_MS);
      }
      await TaskMgrService.executeTask(id);
    }
  } finally {
    resume();
  }
}

async function emptyFolder(state: TaskState): Promise<void> {
  try {
    await phone.files.delete(TASK_FOLDERS[state]);
    await phone.files.makeFolder(TASK_FOLDERS[state]);
  } catch (error) {
    console.error(`Error deleting ${state} tasks:`, messageOf(error));
  }
}
