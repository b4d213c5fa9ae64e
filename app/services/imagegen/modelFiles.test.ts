import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { imageModel } from '../../../tests/support/imageModel.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { ARCHIVES } from '../../config/downloads.ts';
import { APP_DATA_PATH, DOCUMENTS, TEMPORARY } from '../../config/folders.ts';
import { STABLEDIFFUSION_APP } from '../../models/apps/VEYRA_APPS.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { DownloadManagerService } from '../downloads/DownloadManagerService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { DefaultImageModel } from './DefaultImageModel.ts';
import { NOBODY } from './GenerationRequest.ts';
import { ImageGenService } from './ImageGenService.ts';
import { ImageModels } from './ImageModels.ts';

const ID = 'sd1_5-mnn';
const FOLDER = `${APP_DATA_PATH}/sd`;
const files = imageModel();
const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
const noWork = () => {};

beforeEach(async () => {
  alerts.mockClear();
  await phone.files.delete(FOLDER);
  await DownloadManagerService.installApp(STABLEDIFFUSION_APP, noWork, noWork);
  await UserSettingsService.saveSetting(UserSettingKey.SD_SAVED_MODELS, []);
});

/** Serves the files of the model, except the missing one. */
async function offer(missing = ''): Promise<void> {
  const { url } = await localServer(({ url: path = '' }, response) => {
    const name = path.slice(1);
    if (name === missing) response.writeHead(404).end();
    else response.end(files[name]);
  });
  ARCHIVES[`sd/${ID}`] = { parts: Object.keys(files).map((path) => ({ path, url: `${url}/${path}` })), size: 1000 };
}

async function openList(): Promise<{ list: ImageModels; find: () => SDModel; seen: (string | undefined)[] }> {
  const list = new ImageModels();
  await list.load();
  const find = () => list.state.getState().models.find(({ id }) => id === ID) as SDModel;
  const seen: (string | undefined)[] = [];
  list.state.subscribe(() => seen.push(find().modelStatus));
  return { list, find, seen };
}

const isIdle = () => expect.poll(() => phone.downloads.list(), { timeout: 30_000 }).toEqual([]);
const leftovers = async () =>
  (await phone.files.exists(`${DOCUMENTS}/sd`))
    ? (await phone.files.list(`${DOCUMENTS}/sd`)).map(({ name }) => name)
    : [];

test('the mini-app needs no server, and a built-in model is installed once and generates pictures', async () => {
  expect(await STABLEDIFFUSION_APP.needsUpdate?.()).toBe(false);
  await offer();
  const { list, find, seen } = await openList();
  expect(find()).toMatchObject({ downloaded: false, size: 1000 });
  await Promise.all([list.downloadModel(find()), list.downloadModel(find())]);
  await expect.poll(() => find().downloaded, { timeout: 30_000 }).toBe(true);
  await isIdle();
  expect(seen.find(Boolean)).toMatch(/^Downloading model: .+ \/ .+/);
  expect(seen).toContain('Extracting model data...');
  expect([find().modelStatus, await leftovers(), alerts.mock.calls]).toEqual([undefined, [], []]);

  const settings = { ...ImageGenService.getDefaultSDSettings(find()), steps: 2, dimensions: 64 };
  await expect(ImageGenService.generateImage(find(), 'cat', settings, noWork, NOBODY)).resolves.toMatch(/\.jpg$/);

  await list.deleteModel(find());
  expect([find().downloaded, await phone.files.exists(`${FOLDER}/${ID}`)]).toEqual([false, false]);
  const other = list.state.getState().models.find(({ id }) => id === 'toonyou-veyra5_4_0') as SDModel;
  await list.downloadModel(other);
  expect(alerts.mock.lastCall?.[1]).toContain('made for phones');
});

test('a download that has finished in the background is installed once, when the list opens', async () => {
  await offer();
  const first = await openList();
  const unzipped = vi.spyOn(phone.files, 'move');
  await first.list.downloadModel(first.find());
  const [second, third] = await Promise.all([openList(), openList()]);
  await expect.poll(() => [second, third].some(({ find }) => find().downloaded), { timeout: 30_000 }).toBe(true);
  await isIdle();
  expect(unzipped.mock.calls.filter(([, to]) => to === `${FOLDER}/${ID}`)).toHaveLength(1);
  expect((await openList()).find().downloaded).toBe(true);
});

test('a failed download shows the reason and leaves no model, and the next attempt works', async () => {
  await offer('unet/model.onnx');
  const { list, find } = await openList();
  await list.downloadModel(find());
  await expect.poll(() => alerts.mock.calls.length, { timeout: 30_000 }).toBe(1);
  expect(alerts.mock.calls[0]).toEqual(['Error', expect.stringMatching(/^Error downloading model: .*404/)]);
  expect(await phone.files.exists(`${FOLDER}/${ID}`)).toBe(false);
  await offer();
  await list.downloadModel(find());
  await expect.poll(() => find().downloaded, { timeout: 30_000 }).toBe(true);
  await isIdle();
});

/** A picked zip archive with these files. */
async function pick(name: string, content: Record<string, string | Uint8Array>): Promise<void> {
  const folder = `${TEMPORARY}/picked`;
  await phone.files.delete(folder);
  for (const [path, text] of Object.entries(content)) {
    await phone.files.makeFolder(`${folder}/${path}`.replace(/\/[^/]*$/, ''));
    await phone.files.writeBytes(
      `${folder}/${path}`,
      typeof text === 'string' ? new TextEncoder().encode(text) : (text as Uint8Array<ArrayBuffer>),
    );
  }
  await phone.zip.zip(folder, `${TEMPORARY}/picked.zip`);
  const file = { name, uri: `${TEMPORARY}/picked.zip`, size: 0 };
  vi.spyOn(phone.documents, 'pick').mockResolvedValue({ cancelled: false, files: [file] });
}

test("a model is installed from the user's zip file, and an invalid file changes nothing", async () => {
  const { list, find } = await openList();
  await pick('mine.ZIP', { 'sd/unet/model.onnx': 'new' });
  await list.importExternalZip(find());
  expect([find().downloaded, alerts.mock.calls]).toEqual([true, []]);
  await phone.files.writeText(`${TEMPORARY}/picked.zip`, 'no zip');
  await list.importExternalZip(find());
  expect(alerts.mock.calls[0]).toEqual(['Error', expect.stringContaining('Error extracting model: ')]);
  expect(await phone.files.readText(`${FOLDER}/${ID}/sd/unet/model.onnx`)).toBe('new');
  expect((await phone.files.list(TEMPORARY)).map(({ name }) => name)).toEqual(['picked', 'picked.zip']);
});

test("an imported model becomes the default; there is a warning if it doesn't run on this device", async () => {
  const images = new DefaultImageModel();
  expect(await images.canImport()).toBe(true);
  await pick('a.zip', { 'model.bin': 'for a phone' });
  await images.pickLocalSDModel();
  const { size } = await phone.files.stat(`${TEMPORARY}/picked.zip`);
  const record = { id: 'a.zip', type: SDBaseType.SD_QNN, creator: 'QNN Zip', size, tags: ['sd1.5', 'qnn'] };
  expect(images.state.getState()).toMatchObject({ chosen: record, importing: null });
  expect(alerts.mock.calls).toEqual([['Warning', expect.stringContaining('made for phones')]]);

  await pick('a.zip', { 'unet/model.onnx': 'x' });
  await images.pickLocalSDModel();
  const saved = await UserSettingsService.getSetting(UserSettingKey.SD_SAVED_MODELS);
  expect(saved.map(({ id, type }) => [id, type])).toEqual([['a.zip', SDBaseType.SD1_5]]);

  alerts.mockClear();
  await pick('holiday.zip', { 'photos/beach.jpg': 'x' });
  await images.pickLocalSDModel();
  expect(alerts.mock.calls).toEqual([['Error', expect.stringContaining('There is no image model in this archive.')]]);
  expect(images.state.getState().chosen?.id).toBe('a.zip');
  expect(await phone.files.exists(`${FOLDER}/holiday.zip`)).toBe(false);

  await pick('../b.zip', { 'unet/model.onnx': 'x' });
  await images.pickLocalSDModel();
  expect(images.state.getState().chosen).toMatchObject({
    name: '../b.zip',
    id: expect.stringMatching(/^[0-9a-f-]+\.zip$/),
  });
});

test.each([
  ['big.safetensors', 'Error', 'Error selecting model: Safetensors files'],
  ['big.gguf', 'Invalid File', 'Selected file is not a valid Safetensor or QNN.zip model: Name: big.gguf, URI: '],
])('%s is rejected before it is copied', async (name, title, message) => {
  await pick(name, { x: '' });
  const copy = vi.spyOn(phone.files, 'copy');
  await new DefaultImageModel().pickLocalSDModel();
  expect(alerts.mock.calls).toEqual([[title, expect.stringContaining(message)]]);
  expect(copy).not.toHaveBeenCalled();
});

test('a web UI server is stored, and editing it keeps its other values', async () => {
  const images = new DefaultImageModel();
  const setting = { name: 'Mine', apiEndpoint: 'http://a', apiKey: ' k ', apiModelName: '' };
  await images.saveSDWebUIAPISetting('id', setting);
  await images.saveSDWebUIAPISetting('id', { ...setting, apiEndpoint: ' http://b:7860/ ' });
  const apiEndpoint = 'http://b:7860/sdapi/v1/txt2img';
  expect(await UserSettingsService.getSetting(UserSettingKey.SD_SAVED_MODELS)).toEqual([
    expect.objectContaining({
      id: 'id',
      apiEndpoint,
      apiKey: 'k',
      description: expect.stringContaining(apiEndpoint),
    }),
  ]);
  expect(await UserSettingsService.getSetting(UserSettingKey.SD_SELECTED_MODEL_ID)).toBe('id');
  await images.selectSDModel(null);
  expect(await UserSettingsService.getSetting(UserSettingKey.SD_SELECTED_MODEL_ID)).toBeNull();
});
