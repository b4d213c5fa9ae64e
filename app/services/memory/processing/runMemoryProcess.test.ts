/*
 * Runs whole passes of the memory process and checks what they leave behind in memories, vectors
 * and tasks. A typical test stores memories, adds finished tasks or damages a file, runs one or
 * more passes and reads the state. Memories and tasks are cleared before each test, but files and
 * settings outlast it. A test that moves a model or changes an engine therefore has to put it back
 * before the next one.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { installMemoryModels } from '../../../../tests/support/memoryModels.ts';
import { LTM_PATH, LTM_SUMMARISER_PATH, TASK_MGR_COMPLETED_PATH } from '../../../config/folders.ts';
import { CHATML_PROMPT, HARMONY_PROMPT } from '../../../models/promptFormats.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { InferTaskInput, TaskRecord } from '../../tasks/TaskRecord.ts';
import { forget } from '../forgetText.ts';
import { LTM_KG_MODEL } from '../LTM_KG_MODEL.ts';
import { exchangeTasks, runMemoryProcess } from './runMemoryProcess.ts';

const { MEMORY } = await Database.getInstance();

beforeAll(async () => {
  await installMemoryModels([['dog'], ['piano']]);
  // Otherwise the device would run the tasks before the test does.
  await UserSettingsService.saveSetting(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE, true);
});

beforeEach(async () => {
  // `Failures` logs what it passes over, and many of these tests cause failures on purpose.
  vi.spyOn(console, 'error').mockReturnValue();
  await MEMORY.deleteAllMemories();
  await TaskMgrService.deleteAllTasks();
});

/**
 * The memories stored here all end at 2, so a test that needs a later one inserts it itself.
 * Returns the new id.
 */
async function store(characterId: string, rawText: string, summary: string | null = null): Promise<number> {
  const times = { sessionId: 'chat', minTimestamp: 1, maxTimestamp: 2 };
  const [result] = await MEMORY.insertMemory({ ...times, characterId, rawText, summary, knowledgeGraphJSON: null });
  return result?.insertId ?? 0;
}

const found = async (id: number) => (await MEMORY.findMemoryById(id)) as Memory;
/**
 * A task as it looks after its run. With `undefined` as the result, JSON drops the field and the
 * output is an empty object.
 */
const finished = (id: string, result: unknown): TaskRecord => {
  const outputJSON = JSON.stringify({ result });
  return { id, type: 'summarise', note: 'Work', inputJSON: '{}', queuePosition: 0, timeTakenMs: 0, outputJSON };
};

/** The memories that have vectors. */
async function vectors(characterId: string, level: string): Promise<number[]> {
  // The zero vector stands for no text. Asking for 100 neighbours, more than a test here stores,
  // turns the search into a list of all vectors.
  const all = await phone.Vvdb.queryTopNSimilar(LTM_PATH, `${characterId}_${level}`, new Float32Array(1024), 100);
  return all.map(({ embedding }) => Number(embedding.metadata.conversationSummaryId));
}

test('a broken file never stops the rest, and the user hears of it', async () => {
  const [broken, first, unreadable, empty, good] = [
    await store('broken', 'My dog'),
    await store('whole', 'My piano'),
    await store('whole', 'A dog'),
    await store('whole', 'Two dogs'),
    await store('whole', '👋'),
  ] as const;
  // A folder in the place of the vector file makes storing fail for this character only.
  await phone.files.makeFolder(`${LTM_PATH}/broken_l0.vvdb`);
  // This output can't be parsed, while the task added next can be read but has no result.
  await phone.files.writeText(`${TASK_MGR_COMPLETED_PATH}/ltm_convo_summary_${unreadable}.json`, '{');
  await TaskMgrService.addCompletedTask(finished(`ltm_convo_summary_${empty}.json`, undefined));
  await TaskMgrService.addCompletedTask(
    finished(`ltm_convo_summary_${good}.json`, ' In this conversation, Kip waves.'),
  );

  // The user starts a run while a background run is active.
  const told: string[] = [];
  // Both runs are expected to reject, so `allSettled` waits for the two of them.
  const passes = await Promise.allSettled([runMemoryProcess(), runMemoryProcess(false, (text) => told.push(text))]);
  // Not 1/5: when the second run looks for open raw texts, the first has dealt with four, and only
  // the broken one is left.
  expect(told[0]).toBe('Creating raw text embeddings... 1/1');
  expect(passes.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect((await found(broken)).rawTextEmbeddingsCreated).toBe(false);
  // The memory that consists of an emoji is missing here, although it is marked as done below. It
  // has no raw text vector but isn't tried again.
  expect(await vectors('whole', 'l0')).toEqual([first, unreadable, empty]);
  expect(await found(good)).toMatchObject({ summary: 'Kip waves.', rawTextEmbeddingsCreated: true });
  expect(await vectors('whole', 'l1')).toEqual([good]);
  expect(await TaskMgrService.getFailedTaskIds()).toEqual([`ltm_convo_summary_${empty}.json`]);

  // The memory was left unmarked, so once the folder is gone, an ordinary run gives it its vector.
  await phone.files.delete(`${LTM_PATH}/broken_l0.vvdb`);
  await runMemoryProcess();
  expect(await vectors('broken', 'l0')).toEqual([broken]);
});

test('memories whose vectors were lost get them again', async () => {
  const ids = [await store('whole', 'My dog', 'A dog'), await store('whole', 'My piano', 'A piano')];
  await runMemoryProcess();
  // Both levels are damaged after the memories were marked, so the marks alone would say that
  // nothing is left to do.
  for (const level of ['l0', 'l1']) await phone.files.writeText(`${LTM_PATH}/whole_${level}.vvdb`, 'damaged');
  await runMemoryProcess();
  expect([await vectors('whole', 'l0'), await vectors('whole', 'l1')]).toEqual([ids, ids]);
});

test('a model that fails leaves its memory for another day, and the reason is told once', async () => {
  const id = await store('whole', 'My dog');
  await phone.files.move(LTM_SUMMARISER_PATH, '/caches/away');
  await expect(runMemoryProcess(true)).rejects.toThrow('Summarise conversation: ');
  // Doesn't reject although the model is still away: the failed task isn't reported a second time.
  await runMemoryProcess(true);
  expect(await found(id)).toMatchObject({ rawTextEmbeddingsCreated: true, summary: null });
  await phone.files.move('/caches/away', LTM_SUMMARISER_PATH);
  // The failed task is put back by hand, so that the next run can use the returned model.
  await TaskMgrService.retryTask({ id: `ltm_convo_summary_${id}.json` });
  await runMemoryProcess(true);
  expect((await found(id)).summary).toBe('My dog');
});

test('the limit counts what the pass does, not what others have finished', async () => {
  for (let i = 0; i < 5; i++)
    await TaskMgrService.addCompletedTask(finished(`reference_doc_summary_task_${i}.json`, ''));
  const ids = [await store('limited', 'a dog'), await store('limited', 'a piano'), await store('limited', 'a cat')];
  await TaskMgrService.addCompletedTask(finished(`ltm_convo_summary_${ids[0]}.json`, 'dogs'));
  // Three raw text vectors and one stored summary use up the limit of 4, so no summary vector
  // follows. The five finished tasks of another kind cost nothing and stay where they are.
  await runMemoryProcess(false, undefined, 4);
  expect(await vectors('limited', 'l0')).toEqual(ids);
  expect((await found(ids[0] ?? 0)).summary).toBe('dogs');
  expect(await vectors('limited', 'l1')).toEqual([]);
  expect(await TaskMgrService.getCompletedTaskIds()).toHaveLength(5);
});

test('what the user does meanwhile holds', async () => {
  const edited = await store('edited', 'We spoke of dogs.', 'A dog.');
  const deleted = await store('deleted', 'We spoke of dogs.', 'A dog.');
  const changes: Promise<unknown>[] = [];
  // The text is reported before the first of the two summaries is embedded, so both changes start
  // while the pass is at work. The callback can't wait for them, so the test does so afterwards.
  await runMemoryProcess(false, (text) => {
    if (text !== 'Creating summary text embeddings... 1/2') return;
    changes.push(found(edited).then((memory) => MEMORY.updateMemory({ ...memory, summary: 'A piano.' })));
    changes.push(forget({ id: deleted, characterId: 'deleted' }));
  });
  await Promise.all(changes);
  // The vector made from the old summary was dropped and the memory left unmarked, so the next run
  // embeds the new text.
  expect(await found(edited)).toMatchObject({ summary: 'A piano.', summaryEmbeddingsCreated: false });
  expect([...(await vectors('edited', 'l1')), ...(await vectors('deleted', 'l1'))]).toEqual([]);
  expect(await TaskMgrService.getPendingTaskIds(`ltm_convo_kg_${deleted}`)).toEqual([]);
  await runMemoryProcess();
  expect(await vectors('edited', 'l1')).toEqual([edited]);
});

test('beside a chat, finished tasks are stored and a few new ones queued, without a model', async () => {
  const ids: number[] = [];
  for (let i = 0; i < 22; i++) ids.push(await store('kip', 'My dog'));
  const [done = 0] = ids;
  await TaskMgrService.addCompletedTask(finished(`ltm_convo_summary_${done}.json`, 'Kip plays with the dog.'));
  await exchangeTasks();
  expect(await found(done)).toMatchObject({ summary: 'Kip plays with the dog.', summaryEmbeddingsCreated: false });
  // Of the 22 memories, the first already has its summary and the second is too old for the newest
  // 20. The other 20 each get a task.
  const newest = ids.slice(-20).map((id) => `ltm_convo_summary_${id}.json`);
  expect((await TaskMgrService.getPendingTaskIds('ltm_convo_summary_')).sort()).toEqual(newest.sort());
  // The stored summary makes its memory ready for a graph within the same exchange.
  expect(await TaskMgrService.getPendingTaskIds('ltm_convo_kg_')).toEqual([`ltm_convo_kg_${done}.json`]);
  // No vectors, since this exchange has to do without a model.
  expect(await vectors('kip', 'l0')).toEqual([]);
});

test("models are asked in their own format, with the chat's names in it", async () => {
  // The null stands for a part that the settings lack. `completeFormat` drops it and takes the one
  // of the other format, which for graphs is `GEMMA_PROMPT`.
  const format = {
    ...CHATML_PROMPT,
    sys_prompt_start: '<system>{{instruction}}',
    input_prefix: '<{{user}}>',
    input_suffix: null as unknown as string,
  };
  const settings = { baseModelPath: '/documents/models/own.gguf', promptSettings: format };
  await UserSettingsService.saveSetting(UserSettingKey.LTM_LLM_SETTINGS, settings);
  const open = await store('veyra', 'My dog');
  const summarised = await store('veyra', 'My dog', 'The dog "Rex" runs in the park.');
  await store('kip', 'Hm', 'Hm!');
  // About 210,000 characters, to show at the end that a long text is shortened before it reaches a
  // message.
  await store('writer', 'Once upon a time there was a pasted book. '.repeat(5000));
  await runMemoryProcess();
  // Reset before the checks, so that a failing one doesn't leave the settings to the next test.
  await UserSettingsService.saveSetting(UserSettingKey.LTM_LLM_SETTINGS, null);

  const tasks = await TaskMgrService.getPendingTasks();
  const inputs = new Map(tasks.map(({ id, inputJSON }) => [id, JSON.parse(inputJSON) as InferTaskInput]));
  const own = { modelPath: settings.baseModelPath, inputPrefix: '<User>', antiPrompt: CHATML_PROMPT.antiprompt };
  const reader = { ...own, sysPromptStart: '<system>' };
  expect(inputs.get(`ltm_convo_summary_${open}.json`)).toMatchObject({ ...reader, replyStart: 'Summary: ' });
  const graph = inputs.get(`ltm_convo_kg_${summarised}.json`);
  expect(graph).toMatchObject({ ...reader, inputSuffix: '<end_of_turn>\n<start_of_turn>model\n' });
  // The quotation marks of "Rex" are gone and the words are in lower case, so they can't break the
  // grammar.
  expect(graph?.grammar).toMatch(/^nouns +::= .*"the dog rex".*\nrelations +::= "in" \| "runs"$/m);
  const impression = inputs.get('char_impression_task_veyra.json');
  expect(impression).toMatchObject({ ...own, replyStart: "Veyra's impression of User: " });
  // Unlike the tasks for summaries and graphs, the impression keeps the instruction, because here
  // the model speaks as the character.
  expect(impression?.sysPromptStart).toContain('<system>The User is User. You ARE Veyra.');
  expect(impression?.msgs[0]?.msg).toContain('In a recent conversation together:\n\n');
  // Messages are left out of this check, because the question for graphs contains doubled braces
  // of its own.
  const texts = [...inputs.values()].flatMap(({ msgs, grammar, modelPath, ...pieces }) => Object.values(pieces));
  expect(texts.join()).not.toContain('{{');
  for (const { msgs } of inputs.values()) expect(JSON.stringify(msgs).length).toBeLessThan(10_000);
});

test('a conversation that is summarised late still reaches the impression', async () => {
  const known = await store('veyra', 'We spoke of dogs.', 'A dog.');
  // Ends at 4, after the other memory, but has no summary yet. The empty graph keeps it from
  // needing one later.
  const late = { sessionId: 'chat', characterId: 'veyra', summary: null, knowledgeGraphJSON: '[]', minTimestamp: 3 };
  const [inserted] = await MEMORY.insertMemory({ ...late, maxTimestamp: 4, rawText: 'We spoke of pianos.' });
  const job = async () => (await TaskMgrService.getPendingTasks('char_impression'))[0];
  await runMemoryProcess();
  const first = (await job()) ?? expect.fail();
  expect(first.inputJSON).toContain('A dog.');
  await TaskMgrService.removeTask(first.id);
  // Finishes the queued task by hand with its input kept, since that holds the time up to which
  // the impression knows.
  await TaskMgrService.addCompletedTask({ ...first, outputJSON: JSON.stringify({ result: 'Likes dogs.' }) });
  await runMemoryProcess();
  // The impression knows until 2, and the later memory can't be used without its summary, so there
  // is no new task.
  expect(await job()).toBeUndefined();
  // Now the memory that ends at 4 counts as new, although the impression was stored before its
  // summary.
  await MEMORY.addSummary(inserted?.insertId ?? 0, 'A piano.');
  const [engine = expect.fail()] = await UserSettingsService.getInferenceSettings();
  // This format needs a mark before the reply, which shows that the start of the reply is adapted
  // to the engine.
  await UserSettingsService.saveInferenceSettings({ ...engine, promptSettings: HARMONY_PROMPT });
  await runMemoryProcess();
  await UserSettingsService.saveInferenceSettings(engine);
  const { msgs, replyStart }: InferTaskInput = JSON.parse((await job())?.inputJSON ?? '{}');
  expect(replyStart).toBe("<|message|>Veyra's impression of User: ");
  expect(msgs[0]?.msg).toMatch(/Likes dogs\.\n[\s\S]*\n\nA piano\.$/);
  expect((await found(known)).summary).toBe('A dog.');
});

test('characters who chat with a cloud engine form no impression', async () => {
  await store('veyra', 'My dog', 'A dog');
  const [engine = expect.fail()] = await UserSettingsService.getInferenceSettings();
  await UserSettingsService.saveInferenceSettings({ ...engine, type: 'openai', modelPath: 'https://example.com' });
  // Runs the models at once, so that summaries and graphs don't stay in the queue and blur the
  // check for waiting tasks.
  await runMemoryProcess(true);
  await UserSettingsService.saveInferenceSettings(engine);
  expect(await TaskMgrService.getPendingTaskIds()).toEqual([]);
  // The missing task isn't a failure, either.
  expect(await TaskMgrService.getFailedTaskIds()).toEqual([]);
});

test('without the model of graphs no summary is asked for; without an embedding model the pass fails', async () => {
  await store('veyra', 'My dog');
  await phone.files.move(LTM_KG_MODEL, '/caches/away');
  await runMemoryProcess();
  expect(await TaskMgrService.getPendingTaskIds()).toEqual([]);
  await phone.files.move('/caches/away', LTM_KG_MODEL);
  // The file isn't put back, and the models are installed only once, so tests that need vectors
  // have to come before this one.
  await phone.files.delete(`${LTM_PATH}/bge_quantized.onnx`);
  await expect(runMemoryProcess()).rejects.toThrow('Embedding model not found');
});
