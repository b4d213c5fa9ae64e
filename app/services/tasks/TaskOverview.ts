import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { TaskMgrService } from './TaskMgrService.ts';
import type { TaskRecord } from './TaskRecord.ts';
import { bucketOf, type TaskBucket } from './taskBuckets.ts';
import type { TaskState } from './taskFiles.ts';

export type TaskCounts = Record<TaskState, number>;

interface TaskOverviewState {
  loading: boolean;
  failed: TaskRecord[];
  pending: string[];
  completed: string[];
  /** By the bucket's key. Buckets without tasks are missing. */
  counts: Partial<Record<string, TaskCounts>>;
  /** Batches continue in the background, and can be stopped. */
  runsInBackground: boolean;
  isBusy: boolean;
  /** Id of the task that runs alone. */
  runningId: string | null;
  isDeletingQueued: boolean;
  /** Progress of the running batch. */
  status: string | null;
}

const REFRESH_MS = 1000;
const CACHE_ADVICE = 'Try clearing the cache in the app settings before retrying.';

/** The run that the user has started. It continues when the screen is closed. */
let running: Promise<void> | undefined;

/** Shows and manages all background tasks. */
export class TaskOverview {
  readonly state = createStore<TaskOverviewState>(() => ({
    loading: true,
    failed: [],
    pending: [],
    completed: [],
    counts: {},
    runsInBackground: false,
    isBusy: false,
    runningId: null,
    isDeletingQueued: false,
    status: null,
  }));

  private refreshing: ReturnType<typeof setInterval> | undefined;

  /** Call `close` when the screen is left. */
  async open(): Promise<void> {
    await this.load();
    if (running) await this.follow(running);
  }

  close(): void {
    clearInterval(this.refreshing);
  }

  async load(): Promise<void> {
    this.state.setState({ loading: true });
    await this.read().catch((error) => tellError(error));
    this.state.setState({ loading: false });
  }

  private async read(): Promise<void> {
    const [failed, pending, completed, apps] = await Promise.all([
      TaskMgrService.getFailedTasks(),
      TaskMgrService.getPendingTaskIds(),
      TaskMgrService.getCompletedTaskIds(),
      UserSettingsService.getEnabledApps(),
    ]);
    const counts = countByBucket({ pending, completed, failed: failed.map(({ id }) => id) });
    const runsInBackground = apps.includes('BackgroundInferenceAppScreen');
    this.state.setState({ failed, pending, completed, counts, runsInBackground });
  }

  /** Does nothing for the bucket of unknown tasks. */
  async executeBucket({ prefixes: [prefix] }: TaskBucket): Promise<void> {
    if (!prefix) return;
    await this.run(async () => {
      const tasks = await TaskMgrService.getPendingTasks(prefix);
      if (tasks.length)
        await TaskMgrService.executeTasks(
          tasks.map(({ id }) => id),
          this.showStatus,
        );
    });
  }

  executeAll(): Promise<void> {
    return this.run(() => TaskMgrService.executeAllTasks(this.showStatus));
  }

  execute(id: string): Promise<void> {
    return this.run(() => TaskMgrService.executeTask(id), id);
  }

  async stopBackgroundExecution(): Promise<void> {
    await phone.TaskMgr.killTaskQueueWidget();
  }

  async retry(task: TaskRecord): Promise<void> {
    await TaskMgrService.retryTask(task);
    await this.load();
  }

  /** Also deletes memories that are empty without their task. */
  async deleteQueued(): Promise<void> {
    const { isBusy, isDeletingQueued } = this.state.getState();
    if (isBusy || isDeletingQueued) return;
    this.state.setState({ isDeletingQueued: true });
    try {
      await TaskMgrService.deletePendingTasks();
      await LongTermMemoryService.deleteAllEmptyMemories();
    } catch (error) {
      tellError(error);
    }
    this.state.setState({ isDeletingQueued: false });
    await this.load();
  }

  async deleteFailed(): Promise<void> {
    if (this.state.getState().isBusy) return;
    await TaskMgrService.deleteFailedTasks();
    await this.load();
  }

  explainFailure({ error }: TaskRecord): void {
    if (!error) return;
    const isCache = error.includes('failed to load session');
    tell('Task failed due to', isCache ? `${error}\n\n${t(CACHE_ADVICE)}` : error);
  }

  private readonly showStatus = (status: string) => this.state.setState({ status });

  /** Does nothing while another run is active. */
  private async run(work: () => Promise<void>, runningId: string | null = null): Promise<void> {
    if (running) return;
    running = work()
      .catch((error) => tell('Error executing task', messageOf(error)))
      .finally(() => {
        running = undefined;
      });
    await this.follow(running, runningId);
  }

  /** Refreshes the numbers until `work` is done. */
  private async follow(work: Promise<void>, runningId: string | null = null): Promise<void> {
    this.state.setState({ isBusy: true, runningId });
    // `open` may be following the same run.
    this.close();
    this.refreshing = setInterval(() => void this.read().catch(console.error), REFRESH_MS);
    await work;
    this.close();
    await this.load();
    this.state.setState({ isBusy: false, runningId: null, status: null });
  }
}

function countByBucket(ids: Record<TaskState, string[]>): Partial<Record<string, TaskCounts>> {
  const counts: Partial<Record<string, TaskCounts>> = {};
  for (const state of ['pending', 'completed', 'failed'] as const) {
    for (const id of ids[state]) {
      const { key } = bucketOf(id);
      counts[key] ??= { pending: 0, completed: 0, failed: 0 };
      counts[key][state]++;
    }
  }
  return counts;
}
