import sharp from 'sharp';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { writeImageModel } from '../../../tests/support/imageModel.ts';
import { OpenAiServer } from '../../../tests/support/openAiServer.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { upscalerModel } from '../../../tests/support/upscalerModel.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { NOBODY } from './GenerationRequest.ts';

const server = await OpenAiServer.start();
globalThis.veyraConfig = { VEYRA_API_URL: server.url };
const { IMAGE_GEN_CACHE_PATH, ImageGenService, SD_WEBUI_DEFAULT_API_BODY } = await import('./ImageGenService.ts');
const { UserSettingsService } = await import('../settings/UserSettingsService.ts');

const PICTURE = (
  await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
    .jpeg()
    .toBuffer()
).toString('base64');
const WEB_UI = {
  id: 'web',
  type: SDBaseType.SD_WEBUI,
  apiEndpoint: `${server.url}/sdapi/v1/txt2img`,
  apiKey: 'k',
  defaultSteps: 20,
  defaultCFG: 7,
  defaultNegativePrompt: '',
} as SDModel;
const CLOUD = { ...WEB_UI, id: 'iniverse', type: SDBaseType.SD_VEYRACLOUD };
const LOCAL = { ...WEB_UI, id: 'local', type: SDBaseType.SD1_5 };

const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
const credentials = vi.spyOn(phone.signIn, 'getCredentials').mockResolvedValue({ accessToken: 'token' });
const answer = (body: object | null, status = 200) => server.willAnswer({ status, body: JSON.stringify(body) });
const settingsOf = (model: SDModel) => ({ ...ImageGenService.getDefaultSDSettings(model), dimensions: 64, steps: 2 });
const sizeOf = async (path: string) => {
  const { width, height } = await sharp(await phone.files.readBytes(path)).metadata();
  return [width, height];
};

await writeImageModel(await device.context.appPaths.real(`${APP_DATA_PATH}/sd/local`));

beforeEach(async () => {
  alerts.mockClear();
  server.requests.length = 0;
  await phone.files.delete(IMAGE_GEN_CACHE_PATH);
  await phone.files.makeFolder(IMAGE_GEN_CACHE_PATH);
  await UserSettingsService.saveEnabledApps([]);
});
afterAll(() => server.close());

test.each([
  ['a "red" cat', 'anime,a "red" cat'],
  ["$& $1 $' {steps}\nnew line \\", "anime,$& $1 $' {steps}\nnew line \\"],
])('a web UI gets valid JSON for the prompt %j', async (prompt, sent) => {
  answer({ images: [PICTURE] });
  const settings = { ...settingsOf(WEB_UI), promptPrefix: 'anime', negativePrompt: '"dim"', cfg: 3.5 };
  const path = await ImageGenService.generateImage(WEB_UI, prompt, settings, () => {}, NOBODY);
  expect(path).toMatch(/^\/caches\/gen\/[0-9a-f-]{36}\.jpg$/);
  expect(await phone.files.readBase64(path)).toBe(PICTURE);
  expect(server.requests[0]).toMatchObject({
    headers: { authorization: 'Bearer k' },
    body: { prompt: sent, negative_prompt: '"dim"', seed: -1, steps: 2, cfg_scale: 3.5, width: 64, height: 64 },
  });
  expect(Object.keys(JSON.parse(SD_WEBUI_DEFAULT_API_BODY.replace(/: \{\w+\}/g, ': 0')))).toHaveLength(45);
});

test.each([
  [WEB_UI, 500, 'boom', 'Failed to generate image: 500; "boom"'],
  [WEB_UI, 200, { images: [] }, 'No images returned: 200; {"images":[]}'],
  [WEB_UI, 200, { images: [{}] }, 'No images returned: 200; {"images":[{}]}'],
  // The advice for this device's own processor doesn't follow.
  [WEB_UI, 500, 'no device', 'Failed to generate image: 500; "no device"'],
  [CLOUD, 401, {}, 'You are logged out of Veyra Cloud. Please login again to generate images.'],
  [CLOUD, 429, { message: 'Daily limit reached' }, 'Failed to generate image: Daily limit reached'],
  [CLOUD, 200, null, 'No images returned: 200; null'],
])('an error of the server is shown: $0.id $1 $2', async (model, status, body, message) => {
  answer(body as object, status);
  const generating = ImageGenService.generateImage(model, 'cat', settingsOf(model), () => {}, NOBODY);
  await expect(generating).rejects.toMatchObject({ message });
});

test.each([
  [502, 'Failed to generate image: 502 Bad Gateway'],
  [200, 'A web page came back instead of an answer.'],
])('a web page with status %i is not shown', async (status, message) => {
  server.willAnswer({ status, body: '<!doctype html><h1>Oops</h1>' });
  const generating = ImageGenService.generateImage(CLOUD, 'cat', settingsOf(CLOUD), () => {}, NOBODY);
  await expect(generating).rejects.toThrow(message);
});

test.each([WEB_UI, CLOUD])('$id paints once, also if the server breaks a kept connection', async (model) => {
  await phone.http.request({ url: `${server.url}/v1/models` });
  server.requests.length = 0;
  server.willAnswer({ raw: [], breaksOff: true });
  const generating = ImageGenService.generateImage(model, 'cat', settingsOf(model), () => {}, NOBODY);
  await expect(generating).rejects.toThrow('broke the connection');
  expect(server.requests).toHaveLength(1);
});

test('the default template of earlier versions is updated to use a random seed', async () => {
  const stored = (apiBody: string) => ({ ...settingsOf(WEB_UI), apiBody });
  const old = SD_WEBUI_DEFAULT_API_BODY.replace('{seed}', '0');
  for (const [apiBody, read] of [
    [old, SD_WEBUI_DEFAULT_API_BODY],
    ['{"seed": 0}', '{"seed": 0}'],
  ] as const) {
    await UserSettingsService.saveSetting(UserSettingKey.SD_SAVED_SETTINGS, [stored(apiBody)]);
    expect(await ImageGenService.getSDModelSettings(WEB_UI)).toEqual(stored(read));
  }
});

test("a server's address may be stored without its path, and the picture's ending says what it is", async () => {
  const model = { ...WEB_UI, apiEndpoint: `${server.url}/` };
  const png = sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } }).png();
  answer({ images: [(await png.toBuffer()).toString('base64')] });
  expect(await ImageGenService.generateImage(model, 'cat', settingsOf(model), () => {}, NOBODY)).toMatch(/\.png$/);
  expect(server.requests[0]?.path).toBe('/sdapi/v1/txt2img');
});

test("an error is shown if a server doesn't send a picture", async () => {
  const generatePicture = () => ImageGenService.generateImage(WEB_UI, 'cat', settingsOf(WEB_UI), () => {}, NOBODY);
  answer({ images: [`data:image/jpeg;base64,${PICTURE}`] });
  expect(await phone.files.readBase64(await generatePicture())).toBe(PICTURE);
  vi.spyOn(phone.images, 'isPicture').mockResolvedValueOnce(false);
  answer({ images: ['Tm90aGluZw=='] });
  await expect(generatePicture()).rejects.toThrow('What the server sent is not a picture.');
  expect(await phone.files.list(IMAGE_GEN_CACHE_PATH)).toHaveLength(1);
});

test('each picture from the cloud has its own file, also with the same seed', async () => {
  credentials.mockResolvedValueOnce(null);
  await expect(ImageGenService.generateImage(CLOUD, 'cat', settingsOf(CLOUD), () => {}, NOBODY)).rejects.toThrow(
    'Not logged in to Veyra Cloud',
  );
  for (const _ of [1, 2]) answer({ image_base64: PICTURE });
  const settings = { ...settingsOf(CLOUD), seed: 42, steps: 8, cfg: 3.5 };
  const generatePicture = (prompt: string) => ImageGenService.generateImage(CLOUD, prompt, settings, () => {}, NOBODY);
  const paths = await Promise.all([generatePicture('A cat '), generatePicture('A dog')]);
  expect(paths.toSorted()).toEqual(['', '_2'].map((end) => `/caches/gen/seed42_steps8_cfg3.5${end}.jpg`));
  expect(server.requests[0]).toMatchObject({
    path: '/task/generate-image',
    headers: { authorization: 'Bearer token' },
    body: { model_id: 'iniverse', prompt: expect.stringMatching(/^A /), seed: 42, steps: 8, cfg: 3.5 },
  });
});

test('a picture is generated locally, stored as the picture of its model, and upscaled', async () => {
  const { param, bin } = upscalerModel();
  const settings = { ...settingsOf(LOCAL), autoUpscale: true };
  const statuses: string[] = [];
  const generatePicture = () =>
    ImageGenService.generateImage(LOCAL, 'A Cat', settings, (status) => statuses.push(status), NOBODY);
  expect(await sizeOf(await generatePicture())).toEqual([64, 64]);
  expect(alerts.mock.calls[0]?.[0]).toBe('Error during image upscaling');

  await phone.files.makeFolder(`${APP_DATA_PATH}/upscaler`);
  await phone.files.writeText(`${APP_DATA_PATH}/upscaler/realsr_x4.param`, param);
  await phone.files.writeBytes(`${APP_DATA_PATH}/upscaler/realsr_x4.bin`, bin);
  statuses.length = 0;
  expect(await sizeOf(await generatePicture())).toEqual([256, 256]);
  expect(statuses).toEqual([
    expect.stringMatching(/^Running diffuser\.\.\. 1\/2 \(\d+s remaining\)$/),
    'Running diffuser... 2/2 (0s remaining)',
    'Upscaling image...',
    'Upscaling image... 100%',
  ]);
  const models = await ImageGenService.getAllSDModels();
  expect(models.find(({ id }) => id === 'sd1_5-mnn')).toMatchObject({ downloaded: false, type: SDBaseType.SD1_5 });
  const ofModel = `${APP_DATA_PATH}/sd/local/image.jpg`;
  expect(await sizeOf(ofModel)).toEqual([64, 64]);

  await phone.files.delete(ofModel);
  const inChat = { characters: [{ name: 'Ann', description: 'Ann is 30.' }], others: [], story: 'Ann waves' };
  await ImageGenService.generateImage(LOCAL, 'Ann', settings, () => {}, inChat);
  expect(await phone.files.exists(ofModel)).toBe(false);

  alerts.mockClear();
  await phone.files.writeBytes(`${APP_DATA_PATH}/upscaler/realsr_x4.bin`, bin.subarray(0, 9));
  expect(await sizeOf(await generatePicture())).toEqual([64, 64]);
  expect(alerts).toHaveBeenCalledExactlyOnceWith(
    'Error during image upscaling',
    expect.stringContaining('The picture keeps its size.'),
  );
});

test.each([[[]], [['BackgroundInferenceAppScreen']]])(
  'pictures of several callers never mix; enabled: %j',
  async (apps) => {
    await UserSettingsService.saveEnabledApps(apps as MiniAppName[]);
    const heard: string[][] = [[], []];
    const stop = new AbortController();
    const [small, large] = [64, 128].map((dimensions, i) =>
      ImageGenService.generateImage(
        LOCAL,
        'cat',
        { ...settingsOf(LOCAL), dimensions },
        (status) => heard[i]?.push(status),
        NOBODY,
      ),
    ) as [Promise<string>, Promise<string>];
    const unwanted = ImageGenService.generateImage(LOCAL, 'cat', settingsOf(LOCAL), () => {}, NOBODY, stop.signal);
    stop.abort();
    await expect(unwanted).rejects.toThrow();
    // A new start must not delete pictures of other callers.
    await ImageGenService.emptyCache();
    expect([await sizeOf(await small), await sizeOf(await large)]).toEqual([
      [64, 64],
      [128, 128],
    ]);
    expect(heard.map(({ length }) => length)).toEqual([2, 2]);
    const notices = (await phone.control.shownNotices()).filter(({ title }) => title === 'Veyra is ready!');
    expect(notices.length > 0).toBe(apps.length > 0);
    await ImageGenService.emptyCache();
    expect(await phone.files.list(IMAGE_GEN_CACHE_PATH)).toEqual([]);
  },
);

test('a model for the neural processor is rejected while another engine uses it', async () => {
  const model = { ...LOCAL, type: SDBaseType.SD_QNN };
  const generatePicture = () => ImageGenService.generateImage(model, 'cat', settingsOf(model), () => {}, NOBODY);
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: '/a/b.PTE' });
  await expect(generatePicture()).rejects.toThrow('when using PTE models');
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, 'qualcomm');
  await expect(generatePicture()).rejects.toThrow('while you are using the NPU');
  expect(alerts).toHaveBeenCalledTimes(2);
  await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, null);
  await expect(generatePicture()).resolves.toBeTruthy();
  const missing = { ...LOCAL, id: 'missing' };
  await expect(ImageGenService.generateImage(missing, 'cat', settingsOf(missing), () => {}, NOBODY)).rejects.toThrow(
    'Selected model not downloaded',
  );
});

test('a text is converted into an image prompt without duplicates', async () => {
  expect(
    await ImageGenService.extractSDPrompt('The red boat! And then the red boat again, near an old lighthouse.'),
  ).toMatch(/red boat.*old lighthouse/);
});

test('an image prompt keeps whole words and numbers', async () => {
  const text = 'A 34-year-old woman with shoulder-length red hair, a well-worn jacket and 2 silver rings.';
  const phrases = (await ImageGenService.extractSDPrompt(text)).split(',');
  expect(phrases).toEqual(expect.arrayContaining(['34-year-old woman', 'well-worn jacket', '2 silver rings']));
  expect(phrases.join()).not.toMatch(/yearold|shoulderlength|wellworn|-,|-$/);
});

test.each([
  ['Hm.', ''],
  ['猫が窓辺で眠っている。', '猫が窓辺で眠っている。'],
  ['Рыжий кот спит на окне.', expect.stringMatching(/кот/)],
  ['Une forêt enneigée au crépuscule, près du vieux château.', expect.stringMatching(/forêt.*château/)],
])('the image prompt for "%s" keeps its script', async (text, prompt) => {
  expect(await ImageGenService.extractSDPrompt(text)).toEqual(prompt);
});
