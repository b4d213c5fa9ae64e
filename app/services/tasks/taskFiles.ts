import { phone } from '../../../phone/ports/phone.ts';
import { TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH, TASK_MGR_PENDING_PATH } from '../../config/folders.ts';
import { messageOf } from '../utils/errors.ts';
import type { TaskOutput, TaskRecord } from './TaskRecord.ts';

/** The folder in which a job lies is its state. */
export const TASK_FOLDERS = {
  pending: TASK_MGR_PENDING_PATH,
  completed: TASK_MGR_COMPLETED_PATH,
  failed: TASK_MGR_ERROR_PATH,
} as const;

export type TaskState = keyof typeof TASK_FOLDERS;

export const TASK_STATES = Object.keys(TASK_FOLDERS) as TaskState[];

export const taskPath = (state: TaskState, id: string) => `${TASK_FOLDERS[state]}/${id}`;

export async function listTaskIds(state: TaskState, prefix = ''): Promise<string[]> {
  const files = await phone.files.list(TASK_FOLDERS[state]).catch((error) => {
    // For a moment, while all tasks are being deleted.
    if (messageOf(error).includes('does not exist')) return [];
    throw error;
  });
  return files.filter(({ isFile, name }) => isFile && name.startsWith(prefix)).map(({ name }) => name);
}

/** A job that can't be read is logged and left out: it must not hold up the others. */
export async function readTasks(state: TaskState, prefix = ''): Promise<TaskRecord[]> {
  const ids = await listTaskIds(state, prefix);
  const tasks = await Promise.all(
    ids.map((id) =>
      readTask(state, id).catch((error) => {
        console.error(`The task ${id} was passed over:`, messageOf(error));
        return null;
      }),
    ),
  );
  return tasks.filter((task) => task !== null);
}

export async function readTask(state: TaskState, id: string): Promise<TaskRecord> {
  return parseTask(id, await phone.files.readText(taskPath(state, id)));
}

/** The file's name is what all operations go by, whatever stands inside. */
export function parseTask(id: string, text: string): TaskRecord {
  const record = JSON.parse(text);
  if (typeof record !== 'object' || record === null) throw new Error('This is no task');
  return { ...record, id };
}

export function writeTask(state: TaskState, task: TaskRecord): Promise<void> {
  return phone.files.writeText(taskPath(state, task.id), JSON.stringify(task));
}

/** What the model has answered. Nothing when the job has no answer that can be read. */
export function resultOf({ outputJSON }: TaskRecord): string | undefined {
  try {
    const { result } = JSON.parse(outputJSON ?? '') as TaskOutput;
    return typeof result === 'string' ? result : undefined;
  } catch {
    return undefined;
  }
}
