/*
 * Runs the memory browser, the cluster editor and the settings form against the database, settings
 * and files, and checks both their state and what was stored. Alerts are answered by a spy, whose
 * number is the index of the pressed button: 0 cancels, 1 confirms. The tests share one database,
 * so the memories are emptied before each of them.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { manyMemories } from '../../../../tests/support/manyMemories.ts';
import {
  MODEL_LOCAL_FILE_PATH_BASE,
  TASK_MGR_COMPLETED_PATH,
  TASK_MGR_ERROR_PATH,
  TASK_MGR_PENDING_PATH,
} from '../../../config/folders.ts';
import { CHATML_PROMPT } from '../../../models/promptFormats.ts';
import { ChatServiceUtils } from '../../chat/ChatServiceUtils.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';
import { unfinishedClusterKey } from '../unfinishedCluster.ts';
import { ClusterEditor } from './ClusterEditor.ts';
import { MemoryBrowser } from './MemoryBrowser.ts';
import { MemorySettings } from './MemorySettings.ts';

const FOLDERS = [MODEL_LOCAL_FILE_PATH_BASE, TASK_MGR_PENDING_PATH, TASK_MGR_COMPLETED_PATH, TASK_MGR_ERROR_PATH];
const { MEMORY } = await Database.getInstance();
const alerts = vi.spyOn(phone.alerts, 'show');

beforeEach(async () => {
  // The reset also clears the recorded calls, which the test of a failed ingest needs, as it
  // expects exactly one alert.
  alerts.mockReset().mockResolvedValue(1);
  await MEMORY.deleteAllMemories();
  await Promise.all(FOLDERS.map(phone.files.makeFolder));
});

/**
 * Returns the memories as read back, with their ids and in the order in which the browser pages
 * through them, so tests can compare slices of this list with a page.
 */
async function store(characterId: string, count: number): Promise<Memory[]> {
  for (const memory of manyMemories(characterId, count, { until: Date.now() })) await MEMORY.insertMemory(memory);
  return MEMORY.findMemoriesByCharacterId(characterId, { limit: count });
}

async function open(characterId?: string): Promise<MemoryBrowser> {
  const browser = new MemoryBrowser();
  await browser.init(characterId);
  return browser;
}

it('shows those who remember first, and their memories page by page', async () => {
  const memories = await store('kip', 12);
  await store('writer', 1);
  // Both are disabled, but only "kip" has memories. That gives "writer" rank 0, "kip" rank 1 and
  // "veyra" rank 3, behind the characters that have neither memories nor an entry here, with rank
  // 2.
  await UserSettingsService.saveSetting(UserSettingKey.LTM_DISABLED_CHAR_IDS, ['kip', 'veyra']);
  const browser = await open('kip');
  const state = () => browser.state.getState();
  const order = state().characters.map(({ id }) => id);
  expect(order.slice(0, 2)).toEqual(['writer', 'kip']);
  expect(order.at(-1)).toBe('veyra');
  // 12 memories at 5 a page make 3 pages.
  expect(state()).toMatchObject({ pageCount: 3, memories: memories.slice(0, 5) });
  await browser.goToPage(2);
  // Page 2 is the last one, as pages count from 0. It begins at offset 10 and holds the remaining
  // two.
  expect(state().memories).toEqual(memories.slice(10));

  // Deleting leads back to page 0, where the second newest memory is now the first.
  await browser.deleteCluster(memories[0] as Memory);
  expect(state()).toMatchObject({ page: 0, memories: memories.slice(1, 6) });
  alerts.mockResolvedValue(0);
  await browser.deleteAllMemoriesForThisCharacter();
  // The question was cancelled, so the 11 memories left after the single deletion are still there.
  expect(await MEMORY.countMemoriesByCharacterId('kip')).toBe(11);
  alerts.mockResolvedValue(1);
  await browser.deleteAllMemoriesForThisCharacter();
  expect(state()).toMatchObject({ pageCount: 0, memories: [] });
  // The one memory of "writer" isn't touched.
  expect(await MEMORY.countMemories()).toBe(1);
  // An unknown id selects nobody instead of failing.
  expect((await open('nobody')).state.getState().selected).toBeNull();
});

it('says how long an ingest takes, runs one at a time, and says when it fails', async () => {
  const browser = await open();
  const status = () => browser.ingestion.state.getState().status;
  const told: string[] = [];
  // Stands in for the memory process: it reports twice, noting the status after each report, and
  // then fails.
  const run = vi.spyOn(LongTermMemoryService, 'runMemoryProcess').mockImplementation(async (_, progress) => {
    // With nothing done there is no speed to calculate with, so the status has no remaining time.
    progress?.('Summarising', 0, 10, 30_000);
    told.push(status());
    // 3 of 10 took 30 seconds, so the other 7 need 7 * 30 / 3 = 70 seconds, shown as 1 minute.
    progress?.('Summarising', 3, 10, 30_000);
    told.push(status());
    throw new Error('The model is gone');
  });
  // The first call sets `isRunning` before it waits for anything, so the second one returns at
  // once.
  await Promise.all([browser.ingest(), browser.ingest()]);
  expect(run).toHaveBeenCalledOnce();
  expect(told).toEqual(['Summarising', 'Summarising (1 minutes remaining)']);
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', 'Error ingesting: The model is gone');
  expect(browser.ingestion.state.getState().isRunning).toBe(false);
  run.mockRestore();
});

it('a corrected memory takes the place of the old one, or nothing changes', async () => {
  const [memory] = (await store('kip', 1)) as [Memory];
  const editor = new ClusterEditor(memory);
  editor.deleteRelationship(0);
  editor.addRelationship();
  // The memory has 9 relationships. One is deleted and one added at the end, so the new one has
  // index 8.
  editor.editRelationshipSubject(8, 'Mara');
  editor.editSummary('Mara won.');

  // Makes the replacement fail once. The old memory must then still be there unchanged.
  const batch = vi.spyOn(phone.database, 'batch').mockRejectedValueOnce(new Error('No space left'));
  expect(await editor.save()).toBeUndefined();
  expect(alerts).toHaveBeenCalledWith('Error', 'Error saving cluster: No space left');
  expect(await MEMORY.getAllMemories()).toEqual([memory]);
  batch.mockRestore();

  // The same editor can save again: its edits outlive the failure, and `isSaving` was reset.
  const saved = await editor.save();
  const [stored, ...others] = await MEMORY.getAllMemories();
  expect(stored).toEqual(saved);
  expect(others).toEqual([]);
  // The raw text follows the corrected summary, while the memory keeps its place in time.
  expect(stored).toMatchObject({ summary: 'Mara won.', rawText: 'Mara won.', maxTimestamp: memory.maxTimestamp });
  const edges = JSON.parse(stored?.knowledgeGraphJSON ?? '');
  expect(edges).toHaveLength(9);
  // A half-filled relationship is stored, too; only rows without any visible text are left out.
  expect(edges[8]).toEqual({ subject: 'Mara', relationship: '', object: '' });
  expect(stored?.id).not.toBe(memory.id);

  // Without raw text the save stops before the database is changed.
  const textless = new ClusterEditor({ ...memory, id: stored?.id ?? 0, rawText: null });
  expect(await textless.save()).toBeUndefined();
  expect(await MEMORY.getAllMemories()).toEqual([stored]);
});

it('changes that were not saved are offered at the next visit of the same memory, and go with it', async () => {
  const [memory, other] = (await store('kip', 2)) as [Memory, Memory];
  const editor = new ClusterEditor(memory);
  editor.editSummary('Mara won.');
  await editor.close();
  // Each visit uses a new editor, so an edited summary can only come from the stored draft.
  const shown = async (one: Memory) => {
    const next = new ClusterEditor(one);
    await next.open();
    return next.state.getState().summary;
  };
  const second = new ClusterEditor(other);
  // The draft of the first memory isn't offered for the other one.
  expect(await shown(other)).toBe(other.summary);
  second.editSummary('Nobody won.');
  await second.close();
  // The second draft didn't overwrite the first, as the key contains the memory's id.
  expect(await shown(memory)).toBe('Mara won.');
  await LongTermMemoryService.forget(memory);
  expect(await phone.store.get(unfinishedClusterKey('kip', memory.id))).toBeNull();
});

it('a new cluster is of now, and needs a summary', async () => {
  const browser = await open('kip');
  browser.addCluster();
  const { cluster } = browser.state.getState();
  const editor = new ClusterEditor(cluster as Memory);
  // The summary is still empty, so nothing is stored. The editor stays usable for the next
  // attempt.
  expect(await editor.save()).toBeUndefined();
  editor.editSummary('Kip likes tea.');
  await editor.save();
  const [stored] = await MEMORY.findMemoriesByCharacterId('kip');
  expect(stored).toMatchObject({ rawText: 'Kip likes tea.', summary: 'Kip likes tea.', sessionId: 'none' });
  expect(Date.now() - (stored?.maxTimestamp ?? 0)).toBeLessThan(60_000);
  // The browser still holds its own copy with id 0, as the editor doesn't tell it about the save.
  // Cancelling therefore drops that copy.
  browser.onCancelEditCluster();
  expect(browser.state.getState().cluster).toBeNull();
});

it('a switch drops the memory jobs that wait, and nobody else’s', async () => {
  const task = { type: 'summarise', note: '', inputJSON: '{}', queuePosition: 0, timeTakenMs: 0 } as const;
  // The first two belong to the memory. The third is a summary task as well, but of a document,
  // and has to stay.
  const ids = ['ltm_convo_summary_1.json', 'char_impression_task_kip.json', 'reference_doc_summary_task_1.json'];
  for (const id of ids) await TaskMgrService.addFailedTask({ ...task, id });
  const settings = new MemorySettings();
  await settings.load();
  await settings.toggleAutoCollectMemoriesEnabled('kip', false);
  expect(await TaskMgrService.getFailedTaskIds()).toEqual([ids[2]]);
  const saved = await UserSettingsService.getSetting(UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS);
  expect(saved).toEqual(['kip']);
});

it("summarises with a model of the user's own once there is one, with a format", async () => {
  const settings = new MemorySettings();
  // Loads anew each time, since the form judges by the models and formats found at the last load.
  const refused = async (reason: string) => {
    await settings.load();
    await settings.toggleLLMSettings(true);
    expect(settings.values.llm).toBeNull();
    expect(alerts).toHaveBeenLastCalledWith('Error', expect.stringContaining(reason));
  };
  await refused('at least one model');
  // Now there are models but no formats, so the second reason is given.
  for (const name of ['a.gguf', 'b.gguf']) await phone.files.writeText(MODEL_LOCAL_FILE_PATH_BASE + name, 'GGUF');
  await refused('at least one custom prompt');
  const other = { ...CHATML_PROMPT, name: 'Mine', antiprompt: '</s>' };
  vi.spyOn(ChatServiceUtils, 'getMyPromptSettingPresets').mockResolvedValue([CHATML_PROMPT, other]);
  await settings.load();
  // Switching on takes the first model and the first format; the next two calls choose the second
  // of each, one at a time.
  await settings.toggleLLMSettings(true);
  await settings.selectLTMLLMModelPath('file:///documents/models/b.gguf');
  await settings.selectLTMLLMPromptIndex(1);
  const stored = await UserSettingsService.getSetting(UserSettingKey.LTM_LLM_SETTINGS);
  expect(stored).toEqual({ baseModelPath: 'file:///documents/models/b.gguf', promptSettings: other });
  const later = new MemorySettings();
  await later.load();
  // A new form finds the format again by comparing it with the stored one.
  expect(later.formatIndex).toBe(1);
});

it('takes only numbers that make sense', async () => {
  const settings = new MemorySettings();
  const type = async (most: string, score: string) => {
    // Fake timers skip the half second after typing. The real ones are back before the settings
    // are read, as that waits for actual work.
    vi.useFakeTimers();
    settings.change({ maxInjections: most, minScore: score });
    vi.advanceTimersByTime(500);
    vi.useRealTimers();
    const { errors } = settings.state.getState();
    const keys = [UserSettingKey.LTM_MAX_MEMORY_INJECTIONS, UserSettingKey.LTM_MIN_SCORE] as const;
    const saved = await vi.waitFor(() => UserSettingsService.getMultipleSettings(keys));
    return [errors.maxInjections, errors.minScore, ...keys.map((key) => saved[key])];
  };
  // 2.5 is accepted as 2, and 1 is still a valid score.
  expect(await type('2.5', '1')).toEqual([undefined, undefined, 2, 1]);
  // Refused input sets an error and leaves the stored 2 and 1 alone.
  expect(await type('0', '1.5')).toEqual(['Must be at least 1', 'Must be between 0 and 1', 2, 1]);
  expect(await type('many', '')).toEqual(['Invalid number', 'Invalid number', 2, 1]);
  // Loading shows the stored values again.
  await settings.load();
  expect(settings.state.getState()).toMatchObject({ values: { minScore: '1' }, errors: {} });
});
