import { phone } from '../../../phone/ports/phone.ts';
import { TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH, TASK_MGR_PENDING_PATH } from '../../config/folders.ts';
import { messageOf } from '../utils/errors.ts';

const FOLDERS = [TASK_MGR_PENDING_PATH, TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH];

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

  static async getPendingTaskIds(): Promise<string[]> {
    const files = await phone.files.list(TASK_MGR_PENDING_PATH);
    return files.filter((file) => file.isFile).map((file) => file.name);
  }

  /** Whatever its state. */
  static async removeTask(id: string): Promise<void> {
    await Promise.all(FOLDERS.map((folder) => phone.files.delete(`${folder}/${id}`)));
  }

  /** Removes the pending tasks of one owner, with what is left of their earlier runs. */
  static async removePendingTasks(prefix: string): Promise<void> {
    const ids = await TaskMgrService.getPendingTaskIds();
    await Promise.all(ids.filter((id) => id.startsWith(prefix)).map(TaskMgrService.removeTask));
  }

  /** Never fails: what can't be deleted is logged. */
  static async deleteAllTasks(): Promise<void> {
    for (const folder of FOLDERS) {
      try {
        await phone.files.delete(folder);
        await phone.files.makeFolder(folder);
      } catch (error) {
        console.error('Error deleting all tasks:', messageOf(error));
      }
    }
  }
}
