import { utimes } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { alerts, asked, newChat, open, replied, say, server, texts, until } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { device } from '../../../../tests/support/testDevice.ts';
import { USER_CHAT_IMAGE_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { CharacterImgGenSettings } from '../../../models/characters/Character.ts';
import { SD_MODELS, type SDModel } from '../../../models/SDModels.ts';
import { Database } from '../../database/Database.ts';
import { DefaultImageModel } from '../../imagegen/DefaultImageModel.ts';
import type { Shown } from '../../imagegen/GenerationRequest.ts';
import type { SDSettings } from '../../imagegen/SDSettings.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents } from '../../subsystems.ts';
import { sleep } from '../../utils/values.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import { DRAFT_IMAGE } from '../turns/Draft.ts';
import type { ChatSession } from './ChatSession.ts';
import { chatImageAddress } from './chatImages.ts';
import { tidyChatImages } from './tidyChatImages.ts';

const MODEL = { id: 'model' } as SDModel;
const SETTINGS = { steps: 4 } as SDSettings;
const FILE = '/temporary/painted.png';
const FOLDER = `/documents/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`;

/** The painter's brush: a picture takes until the test lets it dry, or is stopped. */
let finish: (error?: Error) => void;
const generateImage = vi.fn(
  (
    _model: SDModel,
    _prompt: string,
    _settings: SDSettings,
    onStatus: (status: string) => void,
    _shown: Shown,
    signal?: AbortSignal,
  ) =>
    new Promise<string>((resolve, reject) => {
      onStatus('Running diffuser... 1/4');
      finish = (error) => (error ? reject(error) : resolve(FILE));
      signal?.addEventListener('abort', () => reject(new Error('Stopped.')));
    }),
);

beforeEach(async () => {
  generateImage.mockClear();
  await phone.files.writeBase64(FILE, 'AAAA');
  const extractSDPrompt = (text: string) => (text.length > 5 ? `words of ${text}` : '');
  standIn({ ImageGenService: { getSDModelSettings: async () => SETTINGS, generateImage, extractSDPrompt } });
});

async function openPainter(settings: Partial<CharacterImgGenSettings> = {}): Promise<[ChatSession, ChatScreenParams]> {
  const imgGenSettings = { imgGenFallbackPhrase: 'none', sdModel: MODEL, ...settings } as never;
  const character = { ...VEYRA, imgGenSettings };
  const params = { ...(await newChat()), character };
  return [await open(params), params];
}

const painted = () => vi.waitFor(() => expect(generateImage).toHaveBeenCalled());
const picturesOf = ({ store }: ChatSession) =>
  Promise.all(store.getState().entries.map(({ imgPath }) => imgPath && phone.files.exists(chatImageAddress(imgPath))));

async function askForPicture(session: ChatSession): Promise<void> {
  server.willAnswer('Look: <stable_diffusion_prompt>a boat</stable_diffusion_prompt>');
  await session.sendMessage('Paint');
  await painted();
}

test('no picture is made for a reply that is stopped while agents read it', async () => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['AgentsAppScreen']);
  let look = () => {};
  const run: ChatAgents['run'] = async (_text, { is_output }) =>
    is_output ? new Promise((resolve) => (look = () => resolve([]))) : [];
  const agents = { getSystemPrompt: () => '', getGrammar: () => null, run: vi.fn(run), dispose() {} };
  standIn({ AgentsService: { createInstance: async () => agents } });
  const [session] = await openPainter();
  server.willAnswer('Look: <stable_diffusion_prompt>a boat</stable_diffusion_prompt>');
  await session.sendMessage('Paint');
  await vi.waitFor(() => expect(agents.run).toHaveBeenCalledTimes(2));
  await session.stopGenerating();
  look();
  await replied(session);
  expect([texts(session).length, generateImage.mock.calls]).toEqual([2, []]);
});

test('a picture that the reply describes is added to it, and the engine starts again', async () => {
  const [session] = await openPainter();
  await askForPicture(session);
  expect(generateImage.mock.lastCall?.slice(0, 3)).toEqual([MODEL, 'a boat', SETTINGS]);
  expect(session.store.getState()).toMatchObject({ phase: 'preparing', imageStatus: 'Running diffuser... 1/4' });
  finish();
  await replied(session);
  expect(await picturesOf(session)).toEqual([true, null]);
  expect(await phone.files.exists(FILE)).toBe(false);
  await say(session, 'Nice');
  expect(asked()).toHaveLength(3);
});

test('a message that is sent while the engine starts again is read once', async () => {
  const [session] = await openPainter();
  await askForPicture(session);
  const database = await Database.getInstance();
  const read = database.findChatHistoryBySessionId.bind(database);
  vi.spyOn(database, 'findChatHistoryBySessionId').mockImplementation(async (...wanted) => {
    // The whole chat is read for the engine.
    if (wanted.length === 1) await sleep(300);
    return read(...wanted);
  });
  finish();
  await replied(session);
  await say(session, 'Nice');
  expect(asked()).toEqual(['Paint', expect.stringMatching(/^Look/), 'Nice']);
});

test.each([
  ['fails', () => finish(new Error('No memory.')), [['Error generating image', 'No memory.']]],
  ['is stopped', (session: ChatSession) => session.stopGenerating(), []],
])('after a picture that %s the text stays, and the engine starts again', async (_how, end, told) => {
  const [session] = await openPainter();
  await askForPicture(session);
  await end(session);
  await replied(session);
  expect(alerts.mock.calls).toEqual(told);
  expect(session.store.getState()).toMatchObject({ inProgressImage: null, entries: { 0: { imgPath: null } } });
  await say(session, 'Never mind');
  expect(texts(session)).toHaveLength(4);
});

test('a picture that is finished after the chat was closed is added to its message, also in the reopened chat', async () => {
  const [session, params] = await openPainter();
  await askForPicture(session);
  await session.close();
  const again = await open(params);
  expect(await picturesOf(again)).toEqual([null, null]);
  const { length } = server.requests;
  finish();
  await until(again, ({ entries }) => Boolean(entries[0]?.imgPath));
  expect(await picturesOf(again)).toEqual([true, null]);
  expect(texts(again)[1]).toMatch(/^Look/);
  expect([session.store.getState().phase, server.requests.length]).toEqual(['closed', length]);
});

test('a picture that is finished after a restore is not added to a restored chat', async () => {
  const [session, { sessionId }] = await openPainter();
  await askForPicture(session);
  await session.close();
  const sql = 'UPDATE ChatHistory SET SessionId = ? WHERE SessionId = ?';
  await phone.database.execute(sql, ['another life', sessionId]);
  const pictures = () => phone.files.list(FOLDER);
  const before = await pictures();
  finish();
  await vi.waitFor(async () => expect(await phone.files.exists(FILE)).toBe(false));
  await vi.waitFor(async () => expect(await pictures()).toEqual(before));
  const database = await Database.getInstance();
  expect(await database.findChatPictures('another life')).toEqual([]);
});

test('a picture for a message waits for the reply, and the next message for the engine', async () => {
  const [session] = await openPainter();
  await say(session, 'Hello');
  const [reply] = session.store.getState().entries;
  server.willAnswer({ pieces: ['Slow ', 'and ', 'whole'], pauseMs: 100 });
  await session.sendMessage('Go on');
  await until(session, ({ streaming }) => Boolean(streaming?.message));
  const painting = session.generateImage(reply?.key ?? '', 'A red boat');
  await painted();
  expect(generateImage.mock.lastCall?.[1]).toBe('words of A red boat');
  expect(texts(session).at(-1)).toBe('Slow and whole');

  const { length } = server.requests;
  await session.sendMessage('Are you there?');
  await new Promise((resolve) => setTimeout(resolve, 500));
  expect(server.requests).toHaveLength(length);
  finish();
  await painting;
  await replied(session);
  expect(asked()).toEqual(['Hello', 'You said: Hello', 'Go on', 'Slow and whole', 'Are you there?']);
  expect(await picturesOf(session)).toEqual([null, null, null, null, true, null]);
});

test('the user is told when a finished picture can not be stored', async () => {
  const [session] = await openPainter();
  await say(session, 'Hello there');
  const database = await Database.getInstance();
  vi.spyOn(database, 'setChatPicture').mockRejectedValueOnce(new Error('The disk is full'));
  const painting = session.generateImage(session.store.getState().entries[0]?.key ?? '', 'A long text');
  await painted();
  finish();
  await painting;
  expect(alerts.mock.lastCall?.[1]).toBe('The disk is full');
});

test('no picture is made of a text that is too short, and the engine keeps running', async () => {
  const [session] = await openPainter();
  await say(session, 'Hello');
  await session.generateImage(session.store.getState().entries[0]?.key ?? '', 'Hm');
  expect(alerts.mock.calls).toEqual([['Error generating image', 'This message is too short to generate an image.']]);
  expect(generateImage).not.toHaveBeenCalled();
});

test('each version of a reply has its own picture, which is deleted with it', async () => {
  const [session, { sessionId }] = await openPainter();
  const paint = async (act: () => Promise<void>) => {
    generateImage.mockClear();
    await phone.files.writeBase64(FILE, 'AAAA');
    const acting = act();
    await painted();
    finish();
    await acting;
    return replied(session);
  };
  const [first] = (await paint(() => askForPicture(session))).entries;
  server.willAnswer('Words alone');
  await session.regenerate();
  expect(await replied(session)).toMatchObject({
    entries: { 0: { message: 'Words alone', imgPath: null } },
    alternatives: [{ imgPath: first?.imgPath }],
  });
  const { key = '', message } = session.store.getState().entries[0] ?? {};
  const { entries } = await paint(() => session.generateImage(key, message ?? ''));
  const drop = entries[0]?.imgPath ?? '';
  expect(session.store.getState().alternatives).toMatchObject([{ imgPath: first?.imgPath }]);

  session.chooseVersion(1);
  await say(session, 'Nice');
  expect(session.store.getState().entries[2]).toMatchObject({ message: first?.message, imgPath: first?.imgPath });
  const database = await Database.getInstance();
  expect(await database.findChatPictures(sessionId)).toEqual([first?.imgPath]);
  await vi.waitFor(async () => expect(await phone.files.exists(chatImageAddress(drop))).toBe(false));
  expect(await phone.files.exists(chatImageAddress(first?.imgPath ?? ''))).toBe(true);
});

test("a picture shows what the reply described, within the character's own terms", async () => {
  const [session] = await openPainter({ promptPrefix: 'watercolour', alwaysIncludeCharDescInImgPrompt: true });
  const looks = expect.stringMatching(/^watercolour, a boat, words of (?!.*\{\{char)/);
  await askForPicture(session);
  expect(generateImage.mock.lastCall?.[1]).toEqual(looks);
  finish(new Error('No memory.'));
  await replied(session);
  generateImage.mockClear();
  const { key = '', message = '' } = session.store.getState().entries[0] ?? {};
  const painting = session.generateImage(key, message);
  await painted();
  expect(generateImage.mock.lastCall?.[1]).toEqual(looks);
  finish();
  await painting;
});

test('an open chat makes pictures as soon as an image model is chosen, and none without one', async () => {
  const session = await open(await newChat());
  const images = new DefaultImageModel();
  const offers = async (model: SDModel | null) => {
    await images.selectSDModel(model);
    await session.comeBack();
    return session.store.getState().paints;
  };
  expect(await offers(SD_MODELS[0] as SDModel)).toBe(true);
  server.willAnswer('Look: <stable_diffusion_prompt>a boat</stable_diffusion_prompt>');
  await session.sendMessage('Paint a boat');
  await painted();
  finish();
  await replied(session);
  expect(await picturesOf(session)).toEqual([true, null]);
  expect(await offers(null)).toBe(false);
});

test('unused pictures older than a day are deleted at the next start', async () => {
  const { sessionId } = await newChat();
  const names = ['shown.png', 'unsent.png', 'left.png', 'fresh.png'];
  for (const name of names) await phone.files.writeBase64(chatImageAddress(name), 'AAAA');
  for (const name of names.slice(0, 3)) {
    await utimes(await device.context.appPaths.real(`${FOLDER}/${name}`), 1, 1);
  }
  const database = await Database.getInstance();
  await database.insertChatHistory({
    sessionId,
    timestamp: 1,
    message: '',
    characterId: 'veyra',
    imgPath: 'shown.png',
  });
  await phone.store.set(DRAFT_IMAGE + VEYRA.id, chatImageAddress('unsent.png'));
  await tidyChatImages();
  const there = await Promise.all(names.map((name) => phone.files.exists(`${FOLDER}/${name}`)));
  expect(there).toEqual([true, true, false, true]);
  await phone.store.remove(DRAFT_IMAGE + VEYRA.id);
});
