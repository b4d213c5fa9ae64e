import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { alerts, asked, newChat, open, replied, say, server, texts, until } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { USER_CHAT_IMAGE_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { SDModel } from '../../../models/SDModels.ts';
import { Database } from '../../database/Database.ts';
import type { SDSettings } from '../../imagegen/SDSettings.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents } from '../../subsystems.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import type { ChatSession } from './ChatSession.ts';
import { chatImageAddress } from './chatImages.ts';

const MODEL = { id: 'model' } as SDModel;
const SETTINGS = { steps: 4 } as SDSettings;
const FILE = '/temporary/painted.png';

/** The painter's brush: a picture takes until the test lets it dry, or is stopped. */
let finish: (error?: Error) => void;
const generateImage = vi.fn(
  (_model: SDModel, _prompt: string, _settings: SDSettings, onStatus: (status: string) => void, signal?: AbortSignal) =>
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

async function openPainter(): Promise<[ChatSession, ChatScreenParams]> {
  const character = { ...VEYRA, imgGenSettings: { imgGenFallbackPhrase: 'none', sdModel: MODEL } as never };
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

test('nothing is painted of a reply that is stopped while agents look at it', async () => {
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

test('a picture that the reply describes comes with it, and the engine is back', async () => {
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

test.each([
  ['fails', () => finish(new Error('No memory.')), [['Error generating image', 'No memory.']]],
  ['is stopped', (session: ChatSession) => session.stopGenerating(), []],
])('a picture that %s leaves the text, and the engine is back', async (_how, end, told) => {
  const [session] = await openPainter();
  await askForPicture(session);
  await end(session);
  await replied(session);
  expect(alerts.mock.calls).toEqual(told);
  expect(session.store.getState()).toMatchObject({ inProgressImage: null, entries: { 0: { imgPath: null } } });
  await say(session, 'Never mind');
  expect(texts(session)).toHaveLength(4);
});

test('a picture that is finished after the chat was left stands with its message, also where it is open again', async () => {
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

test('a picture that is finished after a restore stands with no message of the restored chats', async () => {
  const [session, { sessionId }] = await openPainter();
  await askForPicture(session);
  await session.close();
  const sql = 'UPDATE ChatHistory SET SessionId = ? WHERE SessionId = ?';
  await phone.database.execute(sql, ['another life', sessionId]);
  const pictures = () => phone.files.list(`/documents/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`);
  const before = await pictures();
  finish();
  await vi.waitFor(async () => expect(await phone.files.exists(FILE)).toBe(false));
  await vi.waitFor(async () => expect(await pictures()).toEqual(before));
  const database = await Database.getInstance();
  expect(await database.findChatPictures({ sessionId: 'another life' })).toEqual([]);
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

test('a text that says too little makes no picture, and the engine stays', async () => {
  const [session] = await openPainter();
  await say(session, 'Hello');
  await session.generateImage(session.store.getState().entries[0]?.key ?? '', 'Hm');
  expect(alerts.mock.calls).toEqual([['Error generating image', 'This message is too short to generate an image.']]);
  expect(generateImage).not.toHaveBeenCalled();
});
