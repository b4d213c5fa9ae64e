import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { standIn } from '../../../tests/support/standIn.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { registerBackgroundFetch } from './backgroundFetch.ts';
import { exchangeTasksSoon } from './exchangeTasksSoon.ts';
import { TaskMgrService } from './TaskMgrService.ts';
import type { TaskRecord } from './TaskRecord.ts';
import { TextProcessingService } from './TextProcessingService.ts';

/** The calls of the stand-ins, in order. */
let steps: string[];
const queued: TaskRecord[] = [];
const step = (name: string) => {
  steps.push(name);
};

// The real services have their own tests.
beforeEach(async () => {
  steps = [];
  let digests = 2;
  standIn({
    TaskMgrService: {
      kickOffBackgroundTaskQueue: async () => step('executor'),
      runBackgroundTaskQueue: async () => step('summaries'),
      queueTask: async (task) => void queued.push(task),
    },
    LongTermMemoryService: {
      runMemoryProcess: async () => step('memories'),
      exchangeTasks: async () => step('memory tasks'),
    },
    DreamService: { scheduleDreams: async () => step('dreams'), exchangeTasks: async () => step('dream tasks') },
    ReferenceService: {
      exchangeTasks: async () => step('digest tasks'),
      runDigestProcess: async () => {
        step('digest');
        return --digests > 0;
      },
    },
  });
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue([
    'LongTermMemoryScreen',
    'DreamAppScreen',
    'ReferencesAppScreen',
  ]);
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, false);
  const database = await Database.getInstance();
  await database.REFERENCES.deleteAllReferences();
  const notes = await database.REFERENCES.insertReferenceDocument('notes.txt', 'notes.txt');
  await database.REFERENCES.insertReferenceChunk(notes, null);
});

afterEach(() => vi.restoreAllMocks());

test('a fetch collects, then summarises, and always ends', async () => {
  // Now the long-term memory is enabled.
  const apps = vi.mocked(UserSettingsService.getEnabledApps).mockResolvedValueOnce([]);
  await registerBackgroundFetch();
  await phone.control.backgroundFetch();
  expect(steps).toEqual([]);
  // The connection is lost for a moment, and another mini-app is installed.
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const configure = vi.spyOn(phone.fetch, 'configure').mockRejectedValueOnce(new Error("Veyra isn't running."));
  await UserSettingsService.saveEnabledApps([]);
  await vi.waitFor(() => expect(configure).toHaveBeenCalled());
  expect(apps).toHaveBeenCalledTimes(2);
  await UserSettingsService.saveEnabledApps([]);
  await phone.fetch.configure({ minimumMinutes: 15 });
  await phone.control.backgroundFetch();
  const all = ['memories', 'dreams', 'digest', 'digest', 'executor', 'summaries'];
  expect(steps).toEqual(all);

  steps = [];
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, true);
  await phone.control.backgroundFetch();
  expect(steps).toEqual(['summaries']);

  steps = [];
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, false);
  let closeChat = TaskMgrService.pauseBackgroundTasks();
  await phone.control.backgroundFetch();
  expect(steps).toEqual(['summaries']);
  const asksAgain = configure.mockClear();
  closeChat();
  await vi.waitFor(() => expect(asksAgain).toHaveBeenCalledTimes(1));

  steps = [];
  standIn({
    LongTermMemoryService: {
      async runMemoryProcess() {
        closeChat = TaskMgrService.pauseBackgroundTasks();
      },
    },
  });
  await phone.control.backgroundFetch();
  expect(steps).toEqual(['executor', 'summaries']);
  closeChat();
  await vi.waitFor(() => expect(asksAgain).toHaveBeenCalledTimes(2));
  standIn({ LongTermMemoryService: { runMemoryProcess: async () => step('memories') } });

  steps = [];
  standIn({ DreamService: { scheduleDreams: () => Promise.reject(new Error('No dreams')) } });
  await phone.control.backgroundFetch();
  expect(steps).toEqual(['memories', 'digest', 'executor', 'summaries']);
  expect(log).toHaveBeenCalledWith(expect.any(String), 'No dreams');
});

test('beside an open chat tasks are exchanged, but none runs', async () => {
  const exchanged = ['memory tasks', 'dream tasks', 'digest tasks'];
  const closeChat = TaskMgrService.pauseBackgroundTasks();
  for (let call = 0; call < 3; call++) exchangeTasksSoon();
  await vi.waitFor(() => expect(steps).toEqual(exchanged), { timeout: 5000 });
  closeChat();
  exchangeTasksSoon();
  await vi.waitFor(() => expect(steps).toEqual([...exchanged, ...exchanged, 'executor']), { timeout: 5000 });
});

const job = {
  action: 'createInferTask',
  modelPath: '/documents/models/m.gguf',
  sysPrompt: 'Be short',
  prompt: 'Hi',
  sysPromptStart: '<s>',
  sysPromptEnd: '</s>',
  antiprompt: 'User:',
  inputPrefix: '',
  inputSuffix: '',
};

test('a job from another app is queued under a name that is only a name', async () => {
  await TextProcessingService.process({ ...job, taskId: 'job 1' });
  expect(queued).toMatchObject([{ id: 'tasker_infer_task_job 1.json', type: 'infer', note: 'Tasker Infer Task' }]);
  expect(JSON.parse(queued[0]?.inputJSON ?? '')).toMatchObject({
    promptCachePath: '/caches/prompts/tasker_infer',
    logPath: '/caches/logs/llamacpp/tasker_infer.log',
    msgs: [
      { role: 'system', msg: 'Be short' },
      { role: 'user', msg: 'Hi' },
    ],
    antiPrompt: 'User:',
  });

  const { action, modelPath, prompt } = job;
  await TextProcessingService.process({ action, modelPath, prompt, taskId: 'short' } as never);
  expect(JSON.parse(queued.pop()?.inputJSON ?? '')).toMatchObject({ antiPrompt: '', inputPrefix: '' });
  expect(steps).toEqual(['executor', 'executor']);

  for (const taskId of ['../x', 'a/b', 'a\\b', 'a,b', '..', '', undefined]) {
    await expect(TextProcessingService.process({ ...job, taskId: taskId as string })).rejects.toThrow('name a task');
  }
  await expect(TextProcessingService.process({ action: 'summarise', text: '' })).rejects.toThrow('Unknown action');
  expect(queued).toHaveLength(1);
});

test('texts to remember wait for the long-term memory', async () => {
  const stored: (string | null)[] = [];
  standIn({
    LongTermMemoryService: {
      async remember(memory) {
        stored.push(memory.rawText);
        return memory;
      },
    },
  });
  const apps = vi.mocked(UserSettingsService.getEnabledApps).mockResolvedValue([]);
  const texts = ['one', 'two'];
  const done = Promise.all(texts.map((text) => TextProcessingService.process({ action: 'remember', text })));
  await UserSettingsService.saveEnabledApps([]);
  expect(stored).toEqual([]);
  apps.mockResolvedValue(['LongTermMemoryScreen']);
  await UserSettingsService.saveEnabledApps(['LongTermMemoryScreen']);
  await done;
  expect(stored).toEqual(texts);
});
