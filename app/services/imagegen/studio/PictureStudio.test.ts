/*
 * Drives PictureStudio and PromptWriter from opening to closing against a local server that plays
 * both the image server and the chat model. Answers are queued with willAnswer before the call
 * that needs them, and server.requests shows what was sent. Settings and the prompt go through the
 * app's real storage services, so a second studio stands for a later visit. The tests share the
 * server, the alert spy and the storage, and beforeEach resets what they depend on.
 */
import sharp from 'sharp';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { withoutPage } from '../../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../../phone/ports/phone.ts';
import { OpenAiServer } from '../../../../tests/support/openAiServer.ts';
import { device } from '../../../../tests/support/testDevice.ts';
import { CLOUD_PROMPT_SETTINGS } from '../../../models/promptFormats.ts';
import { SDBaseType, type SDModel } from '../../../models/SDModels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { makeStartFolders } from '../../startup/storageFolders.ts';
import { SD_WEBUI_DEFAULT_API_BODY } from '../ImageGenService.ts';
import { PromptWriter } from '../prompts/PromptWriter.ts';
import { LAST_PROMPT, PictureStudio } from './PictureStudio.ts';

const { SD_SAVED_MODELS, SD_SAVED_SETTINGS, SD_LAST_SELECTED_MODEL_ID, SD_SELECTED_MODEL_ID } = UserSettingKey;

const server = await OpenAiServer.start();
/**
 * The example prompt contains the id, so a test can tell from the prompt which model was selected.
 */
const own = (id: string): SDModel => ({
  id,
  type: SDBaseType.SD_WEBUI,
  name: id,
  size: 0,
  originalUrl: '',
  creator: 'Web UI',
  description: '',
  tags: ['api'],
  defaultPrompt: `by ${id}`,
  defaultNegativePrompt: '',
  defaultSteps: 20,
  defaultCFG: 7,
  apiEndpoint: `${server.url}/sdapi/v1/txt2img`,
});
/**
 * A real, tiny JPEG, so that the answer holds a proper picture.
 */
const picture = await sharp({ create: { width: 8, height: 8, channels: 3, background: 'red' } })
  .jpeg()
  .toBuffer();
const PAINTED = { status: 200, body: JSON.stringify({ images: [picture.toString('base64')] }) };

const alerts = vi.spyOn(phone.alerts, 'show');
const openCloud = vi.fn();
const savedSettings = () => UserSettingsService.getSetting(SD_SAVED_SETTINGS);
const select = (studio: PictureStudio, id: string) => studio.selectModel(own(id));

async function open(): Promise<PictureStudio> {
  const studio = new PictureStudio();
  await studio.open(openCloud);
  return studio;
}

await makeStartFolders();
// With both stored ids removed, a studio falls back to the first model in the list, which the
// tests expect to be 'one'. Setting the length to 0 empties the server's own array instead of
// replacing it.
beforeEach(async () => {
  server.requests.length = 0;
  alerts.mockReset().mockResolvedValue(0);
  openCloud.mockClear();
  for (const key of [SD_SAVED_SETTINGS, SD_LAST_SELECTED_MODEL_ID, SD_SELECTED_MODEL_ID])
    await UserSettingsService.removeSetting(key);
  await phone.store.remove(LAST_PROMPT);
  await UserSettingsService.saveSetting(SD_SAVED_MODELS, [own('one'), own('two')]);
});
afterAll(() => server.close());

test('the state of the last visit is restored', async () => {
  // No model has this id, so the studio has to go on to the second setting, which names 'two'.
  await UserSettingsService.saveSetting(SD_LAST_SELECTED_MODEL_ID, 'gone');
  await UserSettingsService.saveSetting(SD_SELECTED_MODEL_ID, 'two');
  const first = await open();
  expect(first.state.getState()).toMatchObject({ selectedId: 'two', prompt: 'by two' });
  expect(first.state.getState().form.apiBody).toBe(SD_WEBUI_DEFAULT_API_BODY);
  first.changePrompt('a lantern');
  // Prompt changes are written with a delay. Closing writes them at once, or the next studio would
  // not find the lantern.
  await first.close();
  // Now 'two' can only come from the last selected id, which the first studio stored in place of
  // 'gone'.
  await UserSettingsService.removeSetting(SD_SELECTED_MODEL_ID);
  expect((await open()).state.getState()).toMatchObject({ selectedId: 'two', prompt: 'a lantern' });
});

test('the last change is stored for its own model, even if another one is selected immediately', async () => {
  const studio = await open();
  // Storing accepts any cfg from 0 up, so 0.5 stays, while 12.7 steps are cut to 12.
  studio.changeForm({ negativePrompt: 'fog', steps: '12.7', cfg: '0.5' });
  // Selecting writes the pending change first. Otherwise these values would be saved under 'two'
  // or lost.
  await select(studio, 'two');
  // None of these is valid: the steps can't be read, the cfg is below 0 and the seed is empty.
  // They are stored as 15, 7 and 0.
  studio.changeForm({ steps: 'abc', cfg: '-1', seed: '' });
  await studio.close();
  expect(await savedSettings()).toMatchObject([
    { id: 'one', negativePrompt: 'fog', steps: 12, cfg: 0.5 },
    { id: 'two', negativePrompt: '', steps: 15, cfg: 7, seed: 0 },
  ]);
  await select(studio, 'one');
  expect(studio.state.getState().form).toMatchObject({ negativePrompt: 'fog', steps: '12', cfg: '0.5' });
});

test('invalid numbers are replaced, also in the form, and only one picture is generated at a time', async () => {
  const studio = await open();
  // For painting, the lowest cfg is 1, so the 0.5 that may be stored is replaced by 7 here.
  studio.changeForm({ steps: 'abc', cfg: '0.5', seed: '' });
  server.willAnswer(PAINTED);
  // The first call sets isBusy before it awaits anything, so the second one returns without
  // sending a request.
  await Promise.all([studio.generateImage(), studio.generateImage()]);
  expect(studio.state.getState().form).toMatchObject({ steps: '15', cfg: '7', seed: '0' });
  expect(server.requests).toHaveLength(1);
  expect(server.requests[0]?.body).toMatchObject({ steps: 15, cfg_scale: 7, prompt: 'by one' });
});

test('a finished picture is still there when the user returns, until the next one starts', async () => {
  const studio = await open();
  server.willAnswer(PAINTED);
  const painting = studio.generateImage();
  // Closing only writes pending changes; the picture goes on, and the reopened studio still shows
  // its progress.
  await studio.close();
  await studio.open(openCloud);
  expect(studio.state.getState()).toMatchObject({ isBusy: true, status: 'Generating image...', picture: null });
  await painting;
  const { picture: path, isBusy } = studio.state.getState();
  expect([isBusy, await phone.files.exists(path ?? '')]).toEqual([false, true]);
  // Asking resets the mark, so only the first answer is true.
  expect([studio.isFirstView(), studio.isFirstView()]).toEqual([true, false]);
  // A new studio has no picture in memory and must find it through the stored path.
  const reloaded = await open();
  expect(reloaded.state.getState().picture).toBe(path);

  // Starting another picture drops the old one, so neither the state nor the file may be left even
  // though this attempt fails.
  server.willAnswer({ status: 500, body: 'boom' });
  await studio.generateImage();
  expect(alerts).toHaveBeenLastCalledWith('Error', 'Failed to generate image: 500; boom');
  expect([studio.state.getState().picture, await phone.files.exists(path ?? '')]).toEqual([null, false]);
});

test("a request can be cancelled if the server doesn't answer", async () => {
  const studio = await open();
  // The first answer sends nothing and keeps the connection open. The second is for the picture
  // after the cancelled one.
  server.willAnswer({ raw: [], staysOpen: true }, PAINTED);
  const painting = studio.generateImage();
  // The controller is created only after an await inside generateImage. A stop() before that would
  // find nothing to cancel.
  await vi.waitFor(() => expect(server.requests).toHaveLength(1));
  studio.stop();
  await painting;
  // Cancelling is the user's own wish, so no alert may appear.
  expect([studio.state.getState().isBusy, alerts.mock.calls]).toEqual([false, []]);
  await studio.generateImage();
  expect(studio.state.getState().picture).toBeTruthy();
});

test("another model's example replaces an example, but not the user's own prompt", async () => {
  const studio = await open();
  const [one, other] = studio.models.state.getState().models.filter(({ defaultPrompt }) => defaultPrompt);
  const prompt = () => studio.state.getState().prompt;
  // An empty prompt counts as not the user's own, so the example may take its place.
  studio.changePrompt('');
  await studio.selectModel(one as SDModel);
  expect(prompt()).toBe(one?.defaultPrompt);
  await studio.selectModel(other as SDModel);
  expect(prompt()).toBe(other?.defaultPrompt);
  studio.changePrompt('my own long words');
  await studio.selectModel(one as SDModel);
  // A reset offers the example as well, and it too must leave the user's words alone.
  studio.resetModelSettings();
  expect(prompt()).toBe('my own long words');
});

test('the sign-in screen opens if Veyra Cloud needs it', async () => {
  const studio = await open();
  const model = studio.models.state.getState().models.find(({ type }) => type === SDBaseType.SD_VEYRACLOUD);
  await studio.selectModel(model as SDModel);
  await studio.generateImage();
  // The name in this message is what makes the studio call openCloud. It does so after a short
  // pause that generateImage awaits, so both can be checked right away.
  expect(alerts).toHaveBeenLastCalledWith('Error', 'Not logged in to Veyra Cloud');
  expect(openCloud).toHaveBeenCalledOnce();
});

test('the chat model writes the prompt; after an error the previous prompt is restored', async () => {
  // The chat model is reached at the same server. The two markers show below where the user's
  // message begins and ends in the request.
  await UserSettingsService.saveInferenceSettings({
    ...DEFAULT_INFERENCE_SETTINGS,
    type: 'openai',
    modelPath: server.chatEndpoint,
    promptSettings: { ...CLOUD_PROMPT_SETTINGS, input_prefix: '<in>', input_suffix: '<out>' },
  });
  const studio = await open();
  const writer = new PromptWriter(studio);
  // The writer hasn't been opened yet, so it must refuse.
  expect(await writer.generatePrompt()).toBe(false);
  await writer.open();
  studio.changePrompt('my own words');
  server.willAnswer({ status: 400, body: 'no such model' });
  expect(await writer.generatePrompt()).toBe(false);
  expect(studio.state.getState()).toMatchObject({ prompt: 'my own words', isBusy: false });

  // The connection breaks off in both cases. Unfinished thoughts are no prompt, so the old one
  // returns; text after the closing tag is kept, though the result is still false.
  for (const [pieces, prompt] of [
    [['<think>A lake?'], 'my own words'],
    [['<think>A lake?</think>', 'A bridge'], 'A bridge'],
  ] as const) {
    server.willAnswer({ pieces: [...pieces], breaksOff: true });
    expect(await writer.generatePrompt()).toBe(false);
    expect(studio.state.getState().prompt).toBe(prompt);
  }

  const piece = JSON.stringify({ choices: [{ index: 0, delta: { content: 'A pier' } }] });
  // One piece arrives and the stream stays open, which leaves time to stop it. The second answer
  // serves the later call, whose thoughts must not reach the prompt.
  server.willAnswer({ raw: [`data: ${piece}\n\n`], staysOpen: true }, '<think>Hm.</think> A pier at dawn.');
  const writing = writer.generatePrompt();
  await vi.waitFor(() => expect(studio.state.getState().prompt).toBe('A pier'));
  writer.stop();
  // Stopping counts as success and keeps the text written so far.
  expect([await writing, studio.state.getState().prompt]).toEqual([true, 'A pier']);

  writer.focusOnCharacter(true);
  writer.randomisePromptKeywords();
  // In a replacement string, `$&` stands for the matched text. The name must reach the request
  // literally all the same.
  writer.state.setState({ characterName: '$& Bo' });
  const { keywords } = writer.state.getState();
  // A repeated keyword would make the set smaller than 7.
  expect(new Set(keywords.split(', ')).size).toBe(7);
  expect(await writer.generatePrompt()).toBe(true);
  expect(studio.state.getState().prompt).toBe('A pier at dawn.');
  const asked = server.requests.at(-1)?.body.messages.at(-1).content;
  expect(asked).toMatch(/^<in>Write a short character description for a character named \$& Bo taking .*<out>$/s);
  expect(asked).toContain(`\n\n${keywords}<out>`);
  await studio.close();
  expect(await phone.store.get(LAST_PROMPT)).toBe('A pier at dawn.');
});

test('the last change is stored when the page closes', async () => {
  // Set before the studio exists, so that the spy records each listener registered from here on.
  const listeners = vi.spyOn(phone.appState, 'on');
  const studio = await open();
  // Set after opening, because restoring also stores the selected model and that write must not
  // count.
  const written = vi.spyOn(phone.store, 'set');
  studio.changeForm({ steps: '9' });
  // Plays the app going into the background. Nothing is awaited before the check, so the write has
  // to start within the listener itself, without reading the stored settings first.
  for (const [, hear] of listeners.mock.calls) hear('background', { run: '' });
  expect(written).toHaveBeenCalledExactlyOnceWith(SD_SAVED_SETTINGS, expect.stringContaining('"steps":9'));
});

test('a picture is shared with its settings', async () => {
  const share = vi.fn(async (_shared: { message?: string }) => {});
  connectPhone({ ...withoutPage(), ...device.ports, share: { open: share } as never });
  const studio = await open();
  studio.changePrompt('a lantern');
  server.willAnswer(PAINTED);
  await studio.generateImage();
  // The message must describe the model that painted the picture, not the one selected when it is
  // shared.
  await select(studio, 'two');
  await studio.shareImage();
  expect(share.mock.lastCall?.[0].message).toMatch(/Model: one\s+Prompt: a lantern/);
});
