import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { TASK_MGR_COMPLETED_PATH, TASK_MGR_PENDING_PATH } from '../../config/folders.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { TaskMgrService } from './TaskMgrService.ts';
import type { TaskRecord } from './TaskRecord.ts';

const task = (id: string, changes: Partial<TaskRecord> = {}): TaskRecord => ({
  id,
  type: 'summarise',
  note: 'Summarise conversation',
  inputJSON: '{"modelPath":"/documents/none","content":"Hello"}',
  queuePosition: 0,
  timeTakenMs: 0,
  ...changes,
});
const states = async () => ({
  pending: await TaskMgrService.getPendingTaskIds(),
  completed: await TaskMgrService.getCompletedTaskIds(),
  failed: await TaskMgrService.getFailedTaskIds(),
});
const DONE = { outputJSON: '{"result":"They greeted each other."}' };

beforeEach(() => TaskMgrService.deleteAllTasks());
afterEach(() => vi.restoreAllMocks());

test('a task waits once, and not again before its outcome is gone', async () => {
  await TaskMgrService.queueTask(task('a.json'));
  await TaskMgrService.queueTask(task('a.json', { note: 'Again' }));
  expect(await TaskMgrService.findPendingTaskById('a.json')).toMatchObject({ note: 'Again' });
  expect(await TaskMgrService.findPendingTaskById('b.json')).toBeNull();

  await TaskMgrService.addCompletedTask(task('done.json', DONE));
  await TaskMgrService.addFailedTask(task('failed.json', { error: 'No' }));
  await phone.files.writeText(`${TASK_MGR_COMPLETED_PATH}/damaged.json`, '{"id":');
  for (const id of ['done.json', 'failed.json', 'damaged.json']) await TaskMgrService.queueTask(task(id));
  expect(await states()).toEqual({
    pending: ['a.json', 'damaged.json'],
    completed: ['done.json'],
    failed: ['failed.json'],
  });
  await TaskMgrService.removeTask('done.json');
  await TaskMgrService.queueTask(task('done.json'), true);
  expect((await states()).failed).toEqual(['done.json', 'failed.json']);
});

test('a broken file never keeps the others from being read', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await phone.files.writeText(`${TASK_MGR_PENDING_PATH}/broken.json`, 'null');
  await phone.files.makeFolder(`${TASK_MGR_PENDING_PATH}/folder`);
  await TaskMgrService.queueTask(task('whole.json'));
  expect(await TaskMgrService.getPendingTasks()).toMatchObject([{ id: 'whole.json' }]);

  await TaskMgrService.addCompletedTask(task('a.json', DONE));
  for (const [id, outputJSON] of [['b.json'], ['c.json', '{"result":'], ['d.json', '{}']] as const) {
    await TaskMgrService.addCompletedTask(task(id, { outputJSON }));
  }
  expect(await TaskMgrService.getCompletedTasks()).toMatchObject([{ id: 'a.json' }]);
  expect((await TaskMgrService.getFailedTasks()).map(({ id, error }) => [id, !!error])).toEqual(
    ['b.json', 'c.json', 'd.json'].map((id) => [id, true]),
  );
  await TaskMgrService.retryTask({ id: 'c.json' });
  expect(await TaskMgrService.findPendingTaskById('c.json')).toEqual(task('c.json'));
});

test('a task that failed with one model is tried with another', async () => {
  const withModel = (modelPath: string) => task('a.json', { inputJSON: JSON.stringify({ modelPath }) });
  await TaskMgrService.addFailedTask({ ...withModel('https://a.example'), error: 'No model' });
  await TaskMgrService.queueTask(withModel('https://a.example'));
  expect(await states()).toMatchObject({ pending: [], failed: ['a.json'] });
  await TaskMgrService.queueTask(withModel('/documents/models/a.gguf'));
  expect(await states()).toMatchObject({ pending: ['a.json'], failed: [] });
});

const OLD = '/data/user/0/veyra/files';
test.each([
  [
    'of another place',
    [`file://${OLD}/models/a.gguf`, `${OLD}/cache/prompts/dream`, `${OLD}/app-data/dream/infer.log`],
    ['/documents/models/a.gguf', '/caches/prompts/dream', '/documents/app-data/dream/infer.log'],
  ],
  [
    'with a log among the caches, and a linked model',
    ['content://documents/models/a.gguf', '/caches/prompts/ltm_kg', `${OLD}/cache/logs/llamacpp/ltm_kg.log`],
    ['content://documents/models/a.gguf', '/caches/prompts/ltm_kg', '/caches/logs/llamacpp/ltm_kg.log'],
  ],
  [
    'of this place',
    ['/documents/app-data/ltm/models/kg.gguf', '/caches/prompts/prompts', '/caches/logs/llamacpp/a.log'],
    ['/documents/app-data/ltm/models/kg.gguf', '/caches/prompts/prompts', '/caches/logs/llamacpp/a.log'],
  ],
])('a retried task finds the files %s', async (_, before, after) => {
  const inputJSON = ([modelPath, promptCachePath, logPath]: string[]) =>
    JSON.stringify({ modelPath, promptCachePath, logPath, replyStart: '' });
  await TaskMgrService.addFailedTask(task('a.json', { type: 'infer', inputJSON: inputJSON(before), error: 'No' }));
  await TaskMgrService.retryTask({ id: 'a.json' });
  await TaskMgrService.retryTask({ id: 'none.json' });
  expect(await states()).toEqual({ pending: ['a.json'], completed: [], failed: [] });
  expect(await TaskMgrService.findPendingTaskById('a.json')).toEqual(
    task('a.json', { type: 'infer', inputJSON: inputJSON(after) }),
  );
});

test('in the background ten summaries run at a time, and none once the phone is needed', async () => {
  for (let index = 0; index < 12; index++) await TaskMgrService.queueTask(task(`${index + 10}.json`));
  await TaskMgrService.queueTask(task('1-infer.json', { type: 'infer' }));
  const resume = TaskMgrService.pauseBackgroundTasks();
  await TaskMgrService.runBackgroundTaskQueue();
  expect((await states()).failed).toEqual([]);
  resume();
  await TaskMgrService.runBackgroundTaskQueue();
  expect(await states()).toMatchObject({ pending: ['1-infer.json', '20.json', '21.json'], failed: { length: 10 } });
});

test('a batch tells how far it is, and gives the phone free also when it fails', async () => {
  vi.spyOn(phone.TaskMgr, 'executeTaskId')
    .mockImplementationOnce(async () => expect(TaskMgrService.backgroundTasksEnabled).toBe(false))
    .mockRejectedValueOnce(new Error("Veyra isn't running."));
  const told: string[] = [];
  const batch = TaskMgrService.executeTasks(['a', 'b', 'c'], (text) => told.push(text));
  await expect(batch).rejects.toThrow("isn't running");
  expect(told).toEqual(['Executing tasks... 1/3', 'Executing tasks... 2/3']);
  expect(TaskMgrService.backgroundTasksEnabled).toBe(true);

  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['BackgroundInferenceAppScreen']);
  await TaskMgrService.queueTask(task('one.json'));
  await TaskMgrService.queueTask(task('two.json'));
  await TaskMgrService.executeTasks(['two.json'], (text) => told.push(text));
  expect(await states()).toMatchObject({ pending: ['one.json'], failed: ['two.json'] });
  await TaskMgrService.executeAllTasks();
  expect(await states()).toMatchObject({ pending: [], failed: ['one.json', 'two.json'] });
  expect(told).toHaveLength(2);
});

test('the phone works by itself unless the user wants none of that', async () => {
  await TaskMgrService.queueTask(task('a.json'));
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, true);
  await TaskMgrService.kickOffBackgroundTaskQueue();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect((await states()).pending).toEqual(['a.json']);
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, false);
  await TaskMgrService.kickOffBackgroundTaskQueue();
  await vi.waitFor(async () => expect((await states()).failed).toEqual(['a.json']));
});
