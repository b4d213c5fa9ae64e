import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { CHAT_MODELS } from '../../config/downloads.ts';
import { MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { formatBytes } from '../utils/numbers.ts';
import { FirstRun } from './FirstRun.ts';
import {
  downloadedShare,
  type FirstRunState,
  getTotalDownloadSize,
  isBusyFor,
  isUseCaseFullyDownloaded,
  nextStep,
} from './FirstRunState.ts';
import { USE_CASES, type UseCase, UseCaseId } from './USE_CASES.ts';

const FILE = 'gemma-2-2b-it-Q4_K_M.gguf';
const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);

beforeEach(async () => {
  alerts.mockClear();
  await phone.files.delete(MODEL_LOCAL_FILE_PATH_BASE);
  await phone.files.makeFolder(MODEL_LOCAL_FILE_PATH_BASE);
});

async function prepared(memoryBytes: number, { hasI8mm = false, hasCloud = false } = {}): Promise<FirstRun> {
  await phone.control.system({ memoryBytes });
  vi.spyOn(phone.LlamaCpp, 'isCPUi8mmSupported').mockResolvedValue(hasI8mm);
  const firstRun = new FirstRun();
  firstRun.state.setState({ hasCloud });
  await firstRun.prepare();
  return firstRun;
}

const useCase = (firstRun: FirstRun, id: UseCaseId) =>
  firstRun.state.getState().useCases.find((known) => known.id === id) as UseCase;

test('the downloads add up', () => {
  expect(USE_CASES.map((known) => formatBytes(getTotalDownloadSize(known)))).toEqual([
    '1.59 GB',
    '2.71 GB',
    '4.03 GB',
    '3.19 GB',
    '2.22 GB',
    '7.94 GB',
    '0 Byte',
    '0 Byte',
  ]);
});

test.each([
  [5.5e9, true, 'friend', 'cloud', 'cloud', 'Gemma 2 2B'],
  [5.5e9, false, 'friend', 'expert', 'expert', 'Gemma 2 2B'],
  [6e9, true, 'friend', 'basic', 'basic', 'Gemma 2 2B'],
  [7.5e9, true, 'friend', 'friend', 'basic', 'Gemma 2 2B'],
  [7.5e9, true, 'cloud', 'cloud', 'basic', 'Gemma 2 2B'],
  [7.5e9, false, 'cloud', 'basic', 'basic', 'Gemma 2 2B'],
  [12.5e9, true, 'friend', 'friend', 'basic', 'Gemma 3n E4B'],
])('with %d bytes of memory, a cloud: %s and %s looked at last, it opens on %s', async (...row) => {
  const [memory, hasCloud, last, selected, first, model] = row;
  await phone.store.set('last-selected-usecase-id', last);
  const firstRun = await prepared(memory, { hasI8mm: true, hasCloud });
  const state = firstRun.state.getState();
  expect(state.selected).toBe(selected);
  expect(state.useCases[0]?.id).toBe(first);
  expect(useCase(firstRun, UseCaseId.BASIC).model.modelName).toBe(model);
});

const DONE = { downloadedPercentage: 100, installing: false };
const FAILED = { downloadedPercentage: 40, installing: false, failed: true };
const friend = USE_CASES.find(({ id }) => id === UseCaseId.FRIEND) as UseCase;
const withModel = { [friend.model.modelDownloadLink]: DONE };
const withData = friend.enabledFeatures.filter((app) => app.additional_download_bytes).map(({ screen }) => screen);

test.each<[string, Partial<FirstRunState>, string]>([
  ['nothing', {}, 'select'],
  ['nothing on a small phone', { memory: 5.9 }, 'none: too weak'],
  ['all of it on a small phone', { memory: 5.9, models: withModel, unavailable: withData }, 'start'],
  ['its model alone', { models: withModel }, 'select'],
  ['its model, and nobody offers the rest', { models: withModel, unavailable: withData }, 'start'],
  ['its model and a failed mini-app', { models: withModel, apps: { LongTermMemoryScreen: FAILED } }, 'select or start'],
  ['a failed mini-app', { apps: { LongTermMemoryScreen: FAILED } }, 'select'],
  ["another use case's model on its way", { models: { other: { ...DONE, installing: true } } }, 'wait'],
])('with %s', (_what, changes, step) => {
  expect(nextStep({ ...new FirstRun().state.getState(), ...changes }, friend)).toBe(step);
});

test('the share that is downloaded counts bytes, of the model and the mini-apps', () => {
  const half = { downloadedPercentage: 50, installing: false };
  const state = { ...new FirstRun().state.getState(), models: { [friend.model.modelDownloadLink]: half } };
  const modelsPart = friend.model.modelDownloadSize / getTotalDownloadSize(friend);
  expect(downloadedShare(state, friend)).toBeCloseTo(modelsPart / 2);
  const apps = Object.fromEntries(friend.enabledFeatures.map(({ screen }) => [screen, DONE]));
  expect(downloadedShare({ ...state, apps }, friend)).toBeCloseTo(1 - modelsPart / 2);
  const unknown = { [friend.model.modelDownloadLink]: { ...half, downloadedPercentage: Number.NaN } };
  expect(downloadedShare({ ...state, models: unknown }, friend)).toBe(0);
});

test('the cloud can be started once it has an address', () => {
  const cloud = USE_CASES.find(({ id }) => id === UseCaseId.CLOUD) as UseCase;
  const state = new FirstRun().state.getState();
  expect(nextStep(state, cloud)).toBe('none: no cloud');
  expect(nextStep({ ...state, hasCloud: true, apps: { VeyraCloudScreen: DONE } }, cloud)).toBe('start');
});

test('a failed download can be chosen again and again, and a model that is there is not fetched', async () => {
  let asked = 0;
  const { url } = await localServer((_request, response) => {
    asked += 1;
    if (asked <= 2) response.writeHead(404).end();
    else response.end('a model');
  });
  CHAT_MODELS[FILE] = { url };
  const firstRun = await prepared(8e9);
  const basic = useCase(firstRun, UseCaseId.BASIC);
  const state = () => firstRun.state.getState();

  for (const _attempt of [1, 2]) {
    alerts.mockClear();
    await firstRun.selectUseCase(basic);
    await vi.waitFor(() => expect(isBusyFor(state(), basic)).toBe(false), 5000);
    expect(isUseCaseFullyDownloaded(state(), basic)).toBe(false);
    expect(alerts.mock.calls.map(([title]) => title)).toEqual(['Additional download required', 'Download Error']);
  }

  await firstRun.selectUseCase(basic);
  await vi.waitFor(() => expect(isUseCaseFullyDownloaded(state(), basic)).toBe(true), 5000);
  const again = await prepared(8e9);
  expect(isUseCaseFullyDownloaded(again.state.getState(), basic)).toBe(true);
  await again.downloadUseCase(basic);
  expect(asked).toBe(3);
});

test.each([
  [UseCaseId.BASIC, 'WelcomeScreen', 'welcome', `file:///documents/models/${FILE}`],
  [UseCaseId.FRIEND, 'WelcomeScreen', 'characters', 'file:///documents/models/Impish_LLAMA_3B-Q4_K_M.gguf'],
  [UseCaseId.CLOUD, 'CharacterSelectionScreen', 'characters', 'veyra/veyra-cloud'],
  [UseCaseId.EXPERT, 'InferenceSettingsScreen', 'welcome', 'untouched'],
])('%s starts at %s', async (id, screen, startScreen, modelPath) => {
  await UserSettingsService.saveSetting(UserSettingKey.START_SCREEN, 'welcome');
  const [before] = await UserSettingsService.getInferenceSettings();
  if (before) await UserSettingsService.saveInferenceSettings({ ...before, modelPath: 'untouched' });
  const firstRun = await prepared(8e9);
  expect((await firstRun.start(useCase(firstRun, id))).screen).toBe(screen);
  expect(await UserSettingsService.getSetting(UserSettingKey.START_SCREEN)).toBe(startScreen);
  expect((await UserSettingsService.getInferenceSettings())[0]?.modelPath).toBe(modelPath);
  const enabled = await UserSettingsService.getEnabledApps();
  expect(id !== UseCaseId.CLOUD || enabled.includes('VeyraCloudScreen')).toBe(true);
});
