import { phone } from '../../../phone/ports/phone.ts';
import { TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH, TASK_MGR_PENDING_PATH } from '../../config/folders.ts';
import { messageOf } from '../utils/errors.ts';
import { withoutThoughts } from '../utils/text.ts';
import type { TaskOutput, TaskRecord } from './TaskRecord.ts';

/** The folder of a task is its state. */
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
    // The folder is missing for a moment while all tasks are deleted.
    if (messageOf(error).includes('does not exist')) return [];
    throw error;
  });
  return files.filter(({ isFile, name }) => isFile && name.startsWith(prefix)).map(({ name }) => name);
}

/** Unreadable tasks are logged and left out. */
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

/** The id is always the file name, whatever the file says. */
export function parseTask(id: string, text: string): TaskRecord {
  const record = JSON.parse(text);
  if (typeof record !== 'object' || record === null) throw new Error('This is no task');
  return { ...record, id };
}

export function writeTask(state: TaskState, task: TaskRecord): Promise<void> {
  return phone.files.writeText(taskPath(state, task.id), JSON.stringify(task));
}

/** The model's answer without its reasoning. Undefined when there is none or it can't be read. */
export function resultOf({ outputJSON }: TaskRecord): string | undefined {
  try {
    const { result } = JSON.parse(outputJSON ?? '') as TaskOutput;
    return typeof result === 'string' ? withoutThoughts(result) : undefined;
  } catch {
    return undefined;
  }
}
