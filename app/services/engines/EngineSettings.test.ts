import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PickedFile } from '../../../phone/ports/documents.ts';
import type { DocumentsPageSide } from '../../../phone/ports/pageSide.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { CHATML_PROMPT, DEFAULT_PROMPT_SETTINGS, LLAMA3_PROMPT } from '../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { UserService } from '../settings/UserService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { EngineSettings } from './EngineSettings.ts';
import { deleteEndpoint, saveEndpoint, selectEndpoint } from './endpoints.ts';
import {
  deleteLocalModelByPath,
  pickLocalModel,
  pickVisionModel,
  selectLocalModel,
  selectVisionModel,
} from './modelActions.ts';
import { extractTags, isCurrent, listEntries, type ModelSheetEntry } from './modelEntries.ts';
import { deletePersona, savePersona } from './personas.ts';
import { deletePrompt, savePrompt } from './prompts.ts';
import { listServers, saveInferenceEngine } from './savedEngines.ts';
import { searchOpenAIModels } from './searchOpenAIModels.ts';

await makeStartFolders();
const home = await mkdtemp(join(tmpdir(), 'veyra-home-'));
afterAll(() => rm(home, { recursive: true }));

const DELETE = 1;
const alerts = vi.fn(async (_title: string, _message?: string) => DELETE);
let settings: EngineSettings;
beforeEach(async () => {
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts);
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  settings = new EngineSettings();
  await settings.loadMyModels();
});
afterEach(() => vi.restoreAllMocks());

/** Makes the file picker return this file. */
async function willPick(name: string, content: string, shownAs = name): Promise<PickedFile> {
  await writeFile(join(home, name), content);
  const file = await (phone.documents as unknown as DocumentsPageSide).linked(join(home, name));
  vi.spyOn(phone.documents, 'pick').mockResolvedValue({ cancelled: false, files: [{ ...file, name: shownAs }] });
  return file;
}

const stored = async () => (await UserSettingsService.getInferenceSettings())[0];
const names = () => settings.now.localModels.map((model) => model.name);

test('whoever goes back before the settings are shown is led by whether there is a model', async () => {
  expect(await new EngineSettings().hasModel()).toBe(false);
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: '/documents/models/a' });
  expect(await new EngineSettings().hasModel()).toBe(true);
});

test('a picked file is copied, becomes the engine, and leaves other files of its name alone', async () => {
  const progress: (number | null)[] = [];
  settings.state.subscribe(({ copying }) => progress.push(copying));
  await willPick('My Llama 3B.Q4_K_M.GGUF', 'GGUF one');
  await pickLocalModel(settings, true);
  const path = 'file:///documents/models/My Llama 3B.Q4_K_M.GGUF';
  expect(await stored()).toMatchObject({ type: 'local', modelPath: path, promptSettings: LLAMA3_PROMPT });
  expect(progress).toContain(1);
  expect(settings.now.copying).toBeNull();

  await pickLocalModel(settings, true);
  await willPick('other.gguf', 'GGUF another', '../../My Llama 3B.Q4_K_M.GGUF');
  await pickLocalModel(settings, true);
  expect(names()).toEqual(['My Llama 3B.Q4_K_M (2).GGUF', 'My Llama 3B.Q4_K_M.GGUF']);
  expect(alerts).not.toHaveBeenCalled();

  await deleteLocalModelByPath(settings, '/documents/models//My Llama 3B.Q4_K_M (2).GGUF');
  expect(names()).toEqual(['My Llama 3B.Q4_K_M.GGUF']);
  expect((await stored())?.modelPath).toBe('');
});

test('a model brings along the format that the user has attached to it', async () => {
  await willPick('qwen-mine.gguf', 'GGUF');
  await pickLocalModel(settings, true);
  const [model] = settings.now.localModels.filter(({ name }) => name === 'qwen-mine.gguf');
  const own = { ...LLAMA3_PROMPT, name: 'Mine', attach_to_model_path: model?.path ?? '' };
  await savePrompt(settings, -1, own);
  await selectLocalModel(settings, 'file:///documents/models/qwen-other.gguf');
  expect((await stored())?.promptSettings).toEqual(CHATML_PROMPT);
  await selectLocalModel(settings, own.attach_to_model_path);
  expect((await stored())?.promptSettings).toEqual(own);
  await selectLocalModel(settings, 'file:///documents/models/qwen-other.gguf');
  expect((await stored())?.promptSettings).toEqual(CHATML_PROMPT);
  await deletePrompt(settings, settings.now.prompts.length - 1);
});

test('a linked file is neither copied nor deleted', async () => {
  const { uri } = await willPick('qwen.gguf', 'GGUF');
  await pickLocalModel(settings, false);
  await pickLocalModel(settings, false);
  expect(await stored()).toMatchObject({ modelPath: uri, promptSettings: CHATML_PROMPT });
  expect(await UserSettingsService.getSetting(UserSettingKey.LLM_CONTENT_URIS)).toEqual([uri]);
  await deleteLocalModelByPath(settings, uri);
  expect(await UserSettingsService.getSetting(UserSettingKey.LLM_CONTENT_URIS)).toEqual([]);
  expect(await readdir(home)).toContain('qwen.gguf');
});

test.each([
  ['notes.bin', 'GGUF', true, 'Invalid File', 'Selected file is not a valid GGUF, PTE, or LiteRTLM model: {"name":'],
  ['page.gguf', '<html>', true, 'Error', '"page.gguf" is damaged or not a GGUF model'],
  ['a.litertlm', 'x', false, 'Invalid Option', 'PTE or LiteRT-LM models cannot be loaded from SD Card.'],
  ['SM8650.pte', 'x', true, 'Error', 'Please install the Executorch mini-app before importing PTE models.'],
])('%s is refused with a reason', async (name, content, internal, title, reason) => {
  const before = names();
  await willPick(name, content);
  await pickLocalModel(settings, internal);
  expect(alerts).toHaveBeenCalledExactlyOnceWith(title, expect.stringContaining(reason));
  await settings.loadMyModels();
  expect(names()).toEqual(before);
  expect(await stored()).toMatchObject({ modelPath: '' });
});

test('a model for chips that this phone does not know is refused with advice', async () => {
  const folder = '/documents/app-data/executorch';
  await phone.files.makeFolder(folder);
  await phone.files.writeText(`${folder}/libQnnHtp.so`, '');
  await willPick('SM8650.pte', 'x');
  await pickLocalModel(settings, true);
  const advice = "Error selecting model: This phone can't run PTE models. Pick a GGUF model.";
  expect(alerts.mock.calls).toEqual([['Error', advice]]);
});

test('a vision model is kept apart from chat models, and forgotten with its file', async () => {
  const before = names();
  await willPick('mmproj.gguf', 'GGUF');
  await pickVisionModel(settings);
  const path = '/documents/models/vision/mmproj.gguf';
  expect(settings.now.visionModels).toEqual([path]);
  expect(names()).toEqual(before);
  expect((await stored())?.visionModelPath).toBe(`file://${path}`);
  await deleteLocalModelByPath(settings, path);
  expect((await stored())?.visionModelPath).toBeNull();
  await selectVisionModel(settings, 'mobilevlm');
  const buttons = [expect.objectContaining({ text: 'OK' }), { text: 'Go to App' }];
  expect(alerts).toHaveBeenLastCalledWith('Warning', expect.stringContaining('MobileVLM is not enabled.'), buttons);
});

test.each([
  ['SmolLM-1.5b-instruct-q4_k_m.gguf', ['Local', '1.5B', 'Q4_K_M']],
  ['gemma.gguf', ['Local']],
  ['a7base-IQ3.gguf', ['Local', 'Q3']],
])('tags of %s', (name, tags) => {
  expect(extractTags({ kind: 'local', data: { path: '', name, size: 0, preset: false }, index: 0 })).toEqual(tags);
});

test('a new endpoint becomes the engine, and a renamed one keeps its place; equal ones are both shown as in use', async () => {
  const entry = { title: 'One', apiEndpoint: 'http://a/v1', apiKey: 'key', openAIModel: 'small', extraJson: '' };
  await saveEndpoint(settings, 'openai', -1, entry);
  await saveEndpoint(settings, 'openai', -1, { ...entry, title: 'Two' });
  await saveEndpoint(settings, 'openai', 0, { ...entry, title: 'First' });
  const modelPath = 'http://a/v1/chat/completions';
  const engine = { type: 'openai', title: 'Two', modelPath, apiKey: 'key', apiModel: 'small' };
  expect(await stored()).toMatchObject({ ...engine, visionModelPath: null });

  const again = new EngineSettings();
  await again.loadMyModels();
  const isUsed = (item: ModelSheetEntry) => isCurrent(again.now.current, item);
  const entries = listEntries(again.now).filter(({ kind }) => kind === 'openai');
  expect(entries.map((item) => [(item.data as typeof entry).title, isUsed(item)])).toEqual([
    ['First', true],
    ['Two', true],
  ]);

  await selectEndpoint(again, 'cohere', { title: '', apiKey: 'other', cohereModel: '' });
  expect(again.now.current).toMatchObject({ type: 'cohere', modelPath, apiKey: 'other' });
  await deleteEndpoint(again, 'openai', 0);
  expect(await UserSettingsService.getSetting(UserSettingKey.OPENAI_API_SETTINGS_V2)).toMatchObject([{ title: 'Two' }]);
});

test('correcting an endpoint that is not in use sends no chat to it', async () => {
  settings.state.setState({ endpoints: { openai: [], claude: [], cohere: [] } });
  const entry = (title: string, apiKey: string) => {
    return { title, apiKey, apiEndpoint: `http://${title}/v1`, openAIModel: '', extraJson: '' };
  };
  await saveEndpoint(settings, 'openai', -1, entry('away', 'a'));
  await saveEndpoint(settings, 'openai', -1, entry('home', 'wrong'));
  await saveEndpoint(settings, 'openai', 0, entry('away', 'b'));
  expect(await stored()).toMatchObject({ title: 'home', apiKey: 'wrong' });
  await saveEndpoint(settings, 'openai', 1, entry('home', 'right'));
  expect(await stored()).toMatchObject({ title: 'home', apiKey: 'right' });

  // A saved engine has kept an earlier key, which may be that of another account.
  const saved = { ...settings.now.current, apiKey: 'wrong' };
  settings.state.setState({ savedEngines: [saved] });
  await settings.updateInferenceSettings(saved);
  await saveEndpoint(settings, 'openai', 0, entry('away', 'c'));
  await saveEndpoint(settings, 'openai', 1, entry('home', 'new'));
  expect(await stored()).toMatchObject({ title: 'home', apiKey: 'wrong' });
  // Another account at the same server.
  await saveEndpoint(settings, 'openai', -1, { ...entry('home', 'mine'), title: 'second' });
  await saveEndpoint(settings, 'openai', 1, entry('home', 'newer'));
  expect(await stored()).toMatchObject({ title: 'second', apiKey: 'mine' });
  // A copy of it, which is in use now.
  await saveEndpoint(settings, 'openai', -1, { ...entry('home', 'mine'), title: 'copy' });
  await saveEndpoint(settings, 'openai', 2, entry('away', 'mine'));
  expect(await stored()).toMatchObject({ title: 'copy', modelPath: 'http://home/v1/chat/completions' });
  // The engine goes on with the key of a deleted one.
  await deleteEndpoint(settings, 'openai', 3);
  await saveEndpoint(settings, 'openai', 1, { ...entry('home', 'newer'), title: 'work' });
  expect(await stored()).toMatchObject({ title: 'copy', apiKey: 'mine' });
  // A saved engine whose key none of two accounts has.
  await saveEndpoint(settings, 'openai', -1, { ...entry('home', 'mine'), title: 'private' });
  await settings.updateInferenceSettings(saved);
  await saveEndpoint(settings, 'openai', 1, { ...entry('home', 'newer'), title: 'office' });
  expect(await stored()).toMatchObject({ apiKey: 'wrong' });
});

test('the key of a deleted server is in no settings once a local model has been chosen', async () => {
  settings.state.setState({ endpoints: { openai: [], claude: [], cohere: [] } });
  const extraJson = '{"user":"secret"}';
  const entry = { title: 'work', apiKey: 'secret', apiEndpoint: 'http://work/v1', openAIModel: 'secret', extraJson };
  await saveEndpoint(settings, 'openai', -1, entry);
  await selectLocalModel(settings, 'file:///documents/models/own.gguf');
  await deleteEndpoint(settings, 'openai', 0);
  expect(JSON.stringify(await stored())).not.toContain('secret');
});

test('while nothing can be stored, the engine that answers is shown', async () => {
  const { current, endpoints } = settings.now;
  const entry = { title: 'New', apiEndpoint: 'http://new/v1', apiKey: '', openAIModel: '', extraJson: '' };
  const away = vi.spyOn(phone.store, 'set').mockRejectedValue(new Error('The disk is full'));
  await saveEndpoint(settings, 'openai', -1, entry);
  expect(settings.now).toMatchObject({ current, endpoints });
  expect(alerts).toHaveBeenCalledWith('Error', 'The disk is full');
  away.mockRestore();
  // Stored, but its caches can't be cleared.
  vi.spyOn(UserService, 'clearLLMCaches').mockRejectedValueOnce(new Error('The folder is locked'));
  await saveEndpoint(settings, 'openai', -1, entry);
  expect(await stored()).toMatchObject({ title: 'New' });
  expect(settings.now.current).toMatchObject({ title: 'New' });
});

test.each<[kind: 'openai' | 'claude', typed: string, address: string]>([
  ['openai', ' http://localhost:11434 ', 'http://localhost:11434/v1/chat/completions'],
  ['openai', 'http://localhost:1234/', 'http://localhost:1234/v1/chat/completions'],
  ['openai', 'https://api.example/openai/v1/', 'https://api.example/openai/v1/chat/completions'],
  ['openai', 'https://api.example/v1beta/openai', 'https://api.example/v1beta/openai/chat/completions'],
  ['openai', 'https://api.example/api/chat', 'https://api.example/api/chat'],
  ['openai', 'https://api.example/v1?version=2', 'https://api.example/v1?version=2'],
  ['claude', 'https://api.example', 'https://api.example/v1/messages'],
  ['claude', 'https://api.example/v1/messages', 'https://api.example/v1/messages'],
])('the %s address "%s" is saved as %s', async (kind, apiEndpoint, address) => {
  settings.state.setState({ hasMobileVLM: true });
  const entry = { title: '', apiEndpoint, apiKey: '', openAIModel: ' small ', claudeModel: ' small ' };
  await saveEndpoint(settings, kind, -1, entry);
  expect(await stored()).toMatchObject({ modelPath: address, apiModel: 'small', visionModelPath: 'mobilevlm' });
});

test('a saved engine can take over the address that its endpoint has by now', async () => {
  const entry = { title: 'Laptop', apiEndpoint: 'http://old/v1/chat', apiKey: 'key', openAIModel: 'small' };
  await saveEndpoint(settings, 'openai', -1, entry);
  const label = { title: 'Mine', attachedCharId: 'ann', samplerPresetId: null };
  await saveInferenceEngine(settings, -1, label);
  expect(listServers(settings.now.current, { ...settings.now.endpoints, openai: [entry] })).toEqual([]);
  const last = settings.now.endpoints.openai.length - 1;
  await saveEndpoint(settings, 'openai', last, { ...entry, apiEndpoint: 'http://new/v1/chat' });
  const [saved] = settings.now.savedEngines;
  if (!saved) throw new Error('Nothing was saved');
  await settings.updateInferenceSettings(saved);
  const found = listServers(saved, settings.now.endpoints).find(({ name }) => name === 'Laptop');
  expect(found?.server).toEqual({ modelPath: 'http://new/v1/chat', apiKey: 'key' });
  await saveInferenceEngine(settings, 0, { ...label, ...found?.server });
  expect(settings.now.savedEngines).toEqual([{ ...saved, modelPath: 'http://new/v1/chat' }]);
});

test('changing the engine of some characters sends no other chat to its server', async () => {
  const entry = { title: 'Home', apiEndpoint: 'http://home/v1/chat', apiKey: '', openAIModel: '' };
  await saveEndpoint(settings, 'openai', -1, entry);
  const label = { title: 'Mine', attachedCharId: 'ann', samplerPresetId: null };
  const away = { modelPath: 'http://away/v1/chat', apiKey: '' };
  const last = () => settings.now.savedEngines.length - 1;
  await saveInferenceEngine(settings, -1, label);
  await saveInferenceEngine(settings, last(), { ...label, ...away });
  expect(settings.now.savedEngines.at(-1)).toMatchObject(away);
  expect(await stored()).toMatchObject({ title: 'Home', modelPath: entry.apiEndpoint });

  // An engine for all gets its characters together with its new server.
  await saveInferenceEngine(settings, -1, { ...label, attachedCharId: null });
  expect(await stored()).toMatchObject({ title: 'Mine' });
  await saveInferenceEngine(settings, last(), { ...label, ...away });
  expect(await stored()).toMatchObject({ modelPath: entry.apiEndpoint });
  await settings.updateInferenceSettings({ ...settings.now.current, ...away });
  await saveInferenceEngine(settings, last(), { ...label, attachedCharId: '', modelPath: entry.apiEndpoint });
  expect(await stored()).toMatchObject(away);
});

test('the model search reads lists of all kinds beside the address', async () => {
  const { url } = await localServer((request, response) => {
    if (request.url === '/openai/v1/models') response.end('[{"id":"b"},{"id":"a"}]');
    else response.writeHead(404).end();
  });
  for (const apiEndpoint of [`${url}/openai/v1/chat/completions`, `${url}/openai/v1/`]) {
    expect(await searchOpenAIModels(settings, { apiEndpoint, apiKey: '' })).toEqual(['a', 'b']);
  }
  expect(await searchOpenAIModels(settings, { apiEndpoint: url.replace('http://', ''), apiKey: '' })).toEqual([]);
  expect(alerts).toHaveBeenLastCalledWith('Endpoint', 'It must begin with http:// or https://');
});

test('the model search asks the origin with the key, and never shows it', async () => {
  const service = await localServer((request, response) => {
    const { authorization } = request.headers;
    if (request.url === '/v1/models' && authorization === 'Bearer right')
      response.end('{"data":[{"id":"b"},{"id":"a"}]}');
    else if (authorization === `Basic ${btoa('ann:secret')}`) response.end('[{"id":"gated"}]');
    else if (request.url === '/v1/models' && !authorization) response.end('<html>Welcome</html>');
    else response.writeHead(401).end(`refused: ${authorization}`);
  });
  const apiEndpoint = `${service.url}/prefix/v1/chat/completions`;
  const gated = apiEndpoint.replace('//', '//ann:secret@');
  expect(await searchOpenAIModels(settings, { apiEndpoint: gated, apiKey: '' })).toEqual(['gated']);
  expect(await searchOpenAIModels(settings, { apiEndpoint, apiKey: 'right' })).toEqual(['a', 'b']);
  expect(await searchOpenAIModels(settings, { apiEndpoint, apiKey: '' })).toEqual([]);
  expect(alerts.mock.lastCall?.[1]).toContain('The answer is no list of models.');
  expect(await searchOpenAIModels(settings, { apiEndpoint, apiKey: 'sk-secret' })).toEqual([]);
  expect(alerts.mock.lastCall?.[1]).toMatch(/^Failed to fetch OpenAI models: Error fetching models: 401 .* - refused/);
  expect(JSON.stringify(alerts.mock.calls)).not.toContain('sk-secret');
});

test('what is saved while the screen loads stays', async () => {
  const loading = settings.loadMyModels();
  const format = { ...DEFAULT_PROMPT_SETTINGS, name: 'Mine' };
  await Promise.all([savePrompt(settings, -1, format), loading]);
  expect(settings.now).toMatchObject({ prompts: [format], current: { promptSettings: format } });
});

test('a persona brings its picture along, and keeps it when edited', async () => {
  await phone.files.writeText('/caches/picked.jpg', 'picture');
  const persona = { name: 'Ada', desc: 'An engineer.', profileImg: 'file:///caches/picked.jpg' };
  expect(await savePersona(settings, -1, persona)).toBe(true);
  const [saved] = await UserSettingsService.getSetting(UserSettingKey.SAVED_PERSONAS);
  expect(saved?.profileImg).toMatch(/^users\/[0-9a-f-]{36}\.jpg$/);
  expect(await phone.files.readText(`/documents/${saved?.profileImg}`)).toBe('picture');
  await savePersona(settings, 0, { ...persona, name: 'Ada L.', profileImg: saved?.profileImg ?? null });
  expect((await stored())?.persona).toEqual({ ...saved, name: 'Ada L.' });
});

test('a corrected persona reaches saved engines, and a deleted one is no longer sent', async () => {
  const names = async () => {
    const engines = await UserSettingsService.getSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS);
    return engines.map(({ persona }) => persona?.name);
  };
  const persona = { name: 'Bea', desc: 'A pilot.', profileImg: null };
  await savePersona(settings, -1, persona);
  const at = settings.now.personas.length - 1;
  await saveInferenceEngine(settings, -1, { title: 'Mine', attachedCharId: null, samplerPresetId: null });
  const before = (await names()).slice(0, -1);
  await savePersona(settings, at, { ...persona, name: 'Beatrice' });
  expect(await names()).toEqual([...before, 'Beatrice']);
  await deletePersona(settings, at);
  expect((await stored())?.persona).toEqual(settings.now.defaultPersona);
  expect((await names()).at(-1)).toBe('Beatrice');
});
