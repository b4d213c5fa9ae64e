/*
 * Tests the forms for speaking and listening, and the choice of recogniser models. The form tests
 * store a value, load a form, change it as typing would, and call `leave`, which returns false if
 * a value is invalid. The model tests point entries of `ARCHIVES` to a local server and create
 * their own `RecogniserModels`, but share the files and `folderDownloads`. Their order matters:
 * the last test relies on the model that the one before it has installed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { localServer } from '../../../../tests/support/localServer.ts';
import { ARCHIVES } from '../../../config/downloads.ts';
import { VOICE_CHAT_APP_DIR } from '../../../config/folders.ts';
import { STT_MODELS, type STTModel } from '../../../models/STTModels.ts';
import { folderDownloads } from '../../downloads/FolderDownloads.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ListeningSettings } from './ListeningSettings.ts';
import { RecogniserModels } from './RecogniserModels.ts';
import { SpeechSettings } from './SpeechSettings.ts';

const { VOICE_CHAT_IDLE_PROMPT, VOICE_CHAT_IDLE_TIMEOUT, VOICE_CHAT_STT_MODEL, VOICE_CHAT_TTS_MIN_CHARS } =
  UserSettingKey;
/**
 * Called without their object from here on, so these two functions can't rely on `this`.
 */
const { getSetting, saveSetting } = UserSettingsService;
const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
beforeEach(() => show.mockClear());

// Where `stored` is undefined, the text is refused and the earlier 70 must remain. "80.9 or so"
// counts as 80, because only the whole number at the start is read.
test.each([
  ['', undefined, 'Minimum characters for TTS must be a number'],
  ['-1', undefined, 'Minimum characters for TTS must be greater than 0'],
  ['0', 0, undefined],
  ['80.9 or so', 80, undefined],
])('"%s" characters before speaking', async (text, stored, problem) => {
  await saveSetting(VOICE_CHAT_TTS_MIN_CHARS, 70);
  const settings = new SpeechSettings();
  await settings.load();
  settings.change({ minChars: text });
  expect(settings.leave()).toBe(!problem);
  expect(settings.state.getState().errors.minChars).toBe(problem);
  expect(show).toHaveBeenCalledTimes(problem ? 1 : 0);
  // `leave` doesn't wait for the setting to be written, so the value is polled. `??` is needed
  // because 0 is a valid expected value, which `||` would replace with 70.
  await vi.waitFor(async () => expect(await getSetting(VOICE_CHAT_TTS_MIN_CHARS)).toBe(stored ?? 70));
});

// "soon" is refused like a negative number, and "12.7" is cut to 12 instead of being rounded to
// 13.
test.each([
  ['-1', undefined],
  ['soon', undefined],
  ['12.7', 12],
])('an idle timeout of "%s"', async (idleTimeout, stored) => {
  await saveSetting(VOICE_CHAT_IDLE_TIMEOUT, 5);
  const settings = new ListeningSettings();
  await settings.load();
  settings.change({ idleTimeout, idlePrompt: 'Are you there?' });
  expect(settings.leave()).toBe(stored !== undefined);
  await vi.waitFor(async () => expect(await getSetting(VOICE_CHAT_IDLE_TIMEOUT)).toBe(stored ?? 5));
});

test('values that were typed before loading are kept, and only these are saved', async () => {
  await saveSetting(VOICE_CHAT_TTS_MIN_CHARS, 120);
  await saveSetting(VOICE_CHAT_IDLE_TIMEOUT, 30);
  await saveSetting(VOICE_CHAT_IDLE_PROMPT, 'stored');
  const [speaking, listening] = [new SpeechSettings(), new ListeningSettings()];
  // Not awaited, so that the change and both calls of `leave` come while the stored values are
  // still being read.
  const opening = [speaking.load(), listening.load()];
  listening.change({ idlePrompt: 'typed' });
  expect([speaking.leave(), listening.leave()]).toEqual([true, true]);
  await Promise.all(opening);
  // Loading fills in only the field that wasn't touched: the stored 30 appears as text, while
  // "typed" isn't replaced by "stored".
  expect(listening.values).toMatchObject({ idleTimeout: '30', idlePrompt: 'typed' });
  await vi.waitFor(async () => expect(await getSetting(VOICE_CHAT_IDLE_PROMPT)).toBe('typed'));
  // The form was left before its values arrived. Its still empty field must neither count as an
  // error nor overwrite the 120.
  expect(await getSetting(VOICE_CHAT_TTS_MIN_CHARS)).toBe(120);
  expect(await getSetting(VOICE_CHAT_IDLE_TIMEOUT)).toBe(30);
});

test('a recogniser is installed when all its files exist', async () => {
  const model = STT_MODELS[1] as STTModel;
  const { url } = await localServer((_request, response) => response.end('data'));
  const names = [model.encoderFilename, model.decoderFilename, model.tokensFilename];
  // Replaces the archive of the model with one that consists of just these files.
  const offer = (files: string[]) => {
    ARCHIVES[`whisper/${model.id}`] = { parts: files.map((path) => ({ path, url: `${url}/${path}` })) };
  };
  const models = new RecogniserModels();
  await models.open();
  // Leaves out the encoder. The download then fails as a whole: the folder is gone afterwards and
  // no selection is saved.
  offer(names.slice(1));
  expect(await models.choose(model)).toBe(false);
  expect(show).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('without some of its files'));
  expect(await phone.files.exists(`${VOICE_CHAT_APP_DIR}/${model.id}`)).toBe(false);
  expect(await getSetting(VOICE_CHAT_STT_MODEL)).toBeNull();

  // The same instance can try again after the failure, now with all three files.
  offer(names);
  expect(await models.choose(model)).toBe(true);
  expect(models.state.getState()).toMatchObject({ selected: model, downloadedIds: [model.id] });
  expect(await getSetting(VOICE_CHAT_STT_MODEL)).toBe(model.id);
});

test('during the download of a recogniser the user can select another one or cancel', async () => {
  // The models at index 1 and 2. The first of them was installed by the previous test, so choosing
  // it needs no download.
  const [present, wanted] = STT_MODELS.slice(1, 3) as [STTModel, STTModel];
  let finish = () => {};
  const { url } = await localServer((_request, response) => {
    // Announces 8 bytes but sends only 4, which keeps the download running until `finish` sends
    // the rest.
    response.writeHead(200, { 'Content-Length': 8 }).write('data');
    finish = () => response.end('data');
  });
  const paths = [wanted.encoderFilename, wanted.decoderFilename, wanted.tokensFilename];
  ARCHIVES[`whisper/${wanted.id}`] = { parts: paths.map((path) => ({ path, url: `${url}/${path}` })) };
  const models = new RecogniserModels();
  await models.open();
  const running = () => folderDownloads.state.getState().running;
  const begin = async () => {
    const chosen = models.choose(wanted);
    await vi.waitFor(() => expect(running()).toMatchObject([{ title: wanted.name, total: wanted.size }]));
    // Wrapped in an object, because an async function that returned the promise itself would wait
    // for the whole download.
    return { chosen };
  };

  const cancelled = await begin();
  running()[0]?.cancel();
  expect(await cancelled.chosen).toBe(false);
  // Cancelling is no error: the download disappears from the list and no alert is shown.
  expect([running(), show.mock.calls]).toEqual([[], []]);

  const late = await begin();
  // This makes `present` the newest choice while the other model is still being downloaded.
  expect(await models.choose(present)).toBe(true);
  // `finish` belongs to the latest request only, and the model has three files. Calling it
  // repeatedly completes each of them, whenever its request arrives.
  const finishing = setInterval(() => finish(), 20);
  expect(await late.chosen).toBe(false);
  clearInterval(finishing);
  // The late download is kept and listed, but it doesn't replace the selection made in the
  // meantime.
  expect(models.state.getState()).toMatchObject({ selected: present, downloadedIds: [present.id, wanted.id] });
});
