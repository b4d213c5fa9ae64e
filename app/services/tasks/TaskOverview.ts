import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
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
  /** By the bucket's key; a bucket without tasks is missing. */
  counts: Partial<Record<string, TaskCounts>>;
  /** Batches run on while the user is elsewhere, and can be stopped. */
  runsInBackground: boolean;
  isBusy: boolean;
  /** The single task that is running. */
  runningId: string | null;
  isDeletingQueued: boolean;
  /** How far a batch is. */
  status: string | null;
}

const REFRESH_MS = 1000;
const CACHE_ADVICE = 'Try clearing the cache in the app settings before retrying.';

/** What the user has started. It goes on when he leaves the screen. */
let running: Promise<void> | undefined;

/** All background tasks, and what the user can do about them. `t` translates. */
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

  constructor(private readonly t: (text: string) => string) {}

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
    await this.read().catch((error) => this.alert('Error', messageOf(error)));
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

  /** Nothing happens for tasks that belong to nobody known. */
  async executeBucket({ prefixes: [prefix] }: TaskBucket): Promise<void> {
    if (!prefix) return;
    await this.run(async () => {
      const tasks = await TaskMgrService.getPendingTasks(prefix);
      if (tasks.length)
        await TaskMgrService.executeTasks(
          tasks.map(({ id }) => id),
          this.tell,
        );
    });
  }

  executeAll(): Promise<void> {
    return this.run(() => TaskMgrService.executeAllTasks(this.tell));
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

  /** Memories that only waited for their task go too. */
  async deleteQueued(): Promise<void> {
    const { isBusy, isDeletingQueued } = this.state.getState();
    if (isBusy || isDeletingQueued) return;
    this.state.setState({ isDeletingQueued: true });
    try {
      await TaskMgrService.deletePendingTasks();
      await LongTermMemoryService.deleteAllEmptyMemories();
    } catch (error) {
      this.alert('Error', messageOf(error));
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
    this.alert('Task failed due to', isCache ? `${error}\n\n${this.t(CACHE_ADVICE)}` : error);
  }

  private readonly tell = (status: string) => this.state.setState({ status });

  /** One run at a time: further presses do nothing. */
  private async run(work: () => Promise<void>, runningId: string | null = null): Promise<void> {
    if (running) return;
    running = work()
      .catch((error) => this.alert('Error executing task', messageOf(error)))
      .finally(() => {
        running = undefined;
      });
    await this.follow(running, runningId);
  }

  /** Shows how the numbers change until it is done. */
  private async follow(work: Promise<void>, runningId: string | null = null): Promise<void> {
    this.state.setState({ isBusy: true, runningId });
    this.refreshing = setInterval(() => void this.read().catch(console.error), REFRESH_MS);
    await work;
    this.close();
    await this.load();
    this.state.setState({ isBusy: false, runningId: null, status: null });
  }

  private alert(title: string, text: string): void {
    phone.alerts.show(this.t(title), text).catch(console.error);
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
