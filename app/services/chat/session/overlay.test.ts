import { beforeEach, expect, test, vi } from 'vitest';
import type { Emitter } from '../../../../phone/ports/events.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import {
  alerts,
  asked,
  ENGINE,
  newChat,
  open,
  replied,
  requests,
  say,
  server,
  texts,
  until,
} from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { Room } from '../../../../tests/support/talk.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import { NotificationService } from '../../notifications/NotificationService.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents } from '../../subsystems.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { TTSService } from '../../voice/TTSService.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import { ChatSession } from './ChatSession.ts';
import type { ChatVariant } from './ChatSessionOptions.ts';
import { takeSnapshot } from './chatSnapshot.ts';

const room = new Room();
const DRAFT = 'unsent_msg_veyra';

beforeEach(() => {
  room.heard.length = 0;
  room.textMs = 20;
});

const openOverlay = async (defaultInput: string | null = null) =>
  open({ ...(await newChat()), defaultInput }, { variant: 'overlay' });
const listens = (session: ChatSession) => until(session, ({ voice }) => voice.isListening);
const enable = (...apps: string[]) => vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(apps as never);
const attach = (...engines: Partial<InferenceSettings>[]) =>
  vi
    .spyOn(UserSettingsService, 'getInferenceSettings')
    .mockResolvedValue(engines.map((engine) => ({ ...ENGINE, ...engine })) as never);

/** A new memory, told with its raw text only. */
function remember() {
  const createInstance = vi.fn(async (..._given: unknown[]) => ({
    createNewMemoriesForSession: async () => {},
    recallLastMemory: async () => ({ id: 1, summary: null, rawText: 'User likes boats.' }),
    recall: async () => null,
    markAsRecalled() {},
  }));
  enable('LongTermMemoryScreen');
  standIn({
    BgeM3EmbeddingService: { createInstance: async () => ({ primeCaches() {}, dispose() {} }) as never },
    LongTermMemoryService: { createInstance: createInstance as never },
  });
  return createInstance;
}

type Look = (variant: ChatVariant) => Promise<unknown>;

/** What differs, how one sees it, and what the chat screen and the assistant over other apps do. */
const DIFFERENCES: [what: string, look: Look, screen: unknown, overlay: unknown][] = [
  [
    'several engines are offered',
    async (variant) => {
      attach({ apiModel: 'one' }, { apiModel: 'two' });
      const session = new ChatSession({ params: await newChat(), onRequest: () => {}, variant });
      await session.open();
      const { engineChoices, inferenceSettings } = session.store.getState();
      await session.close();
      return engineChoices.length || inferenceSettings.apiModel;
    },
    2,
    'one',
  ],
  [
    'what is typed is kept for other chats with the character',
    async (variant) => {
      const session = await open(await newChat(), { variant });
      session.setInput('Later');
      await session.close();
      return phone.store.get(DRAFT);
    },
    'Later',
    null,
  ],
  [
    'a prompt format can switch the system prompt off',
    async (variant) => {
      attach({ promptSettings: { ...ENGINE.promptSettings, disable_system_prompt: true } });
      await say(await open({ ...(await newChat()), prompt: 'Be a pirate.' }, { variant }), 'Hello');
      return server.requests[0]?.body.messages[0].content.includes('Be a pirate.');
    },
    false,
    true,
  ],
  [
    'an attachment needs words',
    async (variant) => {
      const session = await open(await newChat(), { variant });
      await phone.files.writeBase64('/temporary/photo.png', 'AAAA');
      vi.spyOn(phone.images, 'resize').mockImplementation(async (path) => path);
      session.store.setState({ attachedImage: 'file:///temporary/photo.png' });
      await say(session, '');
      return texts(session)[0];
    },
    '',
    "What's in this image?",
  ],
  [
    'a new chat begins with the last memory only when the user wants it',
    async (variant) => {
      remember();
      await say(await open(await newChat(), { variant }), 'Hello');
      return server.requests[0]?.body.messages[0].content.includes('remembers previously:\n[User likes boats.]');
    },
    false,
    true,
  ],
  [
    'agents answer with their last result',
    async (variant) => {
      enable('AgentsAppScreen');
      const agents: ChatAgents = {
        getSystemPrompt: () => '',
        getGrammar: () => null,
        run: async (text, { is_output }) =>
          is_output && text === 'You said: Hello' ? [{ output: 'One' }, { output: 'Two' }] : [],
        dispose() {},
      };
      standIn({ AgentsService: { createInstance: async () => agents } });
      const session = await open(await newChat(), { variant });
      await say(session, 'Hello');
      return asked()?.at(-1);
    },
    '[Two]',
    '[One\n\nTwo]',
  ],
  [
    'pictures from library and camera go to engines that see by themselves',
    async (variant) => {
      vi.spyOn(phone.permissions, 'request').mockResolvedValue(true);
      vi.spyOn(phone.images, 'pick').mockResolvedValue({ cancelled: true, files: [] });
      vi.spyOn(phone.images, 'take').mockResolvedValue({ cancelled: true, files: [] });
      const taken: boolean[] = [];
      for (const engine of [{}, { type: 'claude' as const }, { visionModelPath: 'mobilevlm' }]) {
        attach(engine);
        const session = await open(await newChat(), { variant });
        taken.push(await session.attach((from) => from.selectChatImageFromLibrary()));
        taken.push(await session.attach((from) => from.selectChatImageFromCamera()));
        await session.close();
      }
      return taken;
    },
    [true, true, true, true, true, true],
    [true, true, false, false, true, true],
  ],
  [
    'a picture shows the key phrases of its message',
    async (variant) => {
      const generateImage = vi.fn().mockRejectedValue(new Error('No paint.'));
      standIn({
        ImageGenService: { getSDModelSettings: async () => ({}) as never, generateImage, extractSDPrompt: () => 'key' },
      });
      const character = { ...VEYRA, imgGenSettings: { sdModel: { id: 'model' } } as never };
      const session = await open({ ...(await newChat()), character }, { variant });
      await say(session, 'Hello');
      await session.generateImage(session.store.getState().entries[0]?.key ?? '', 'A boat on the sea');
      return generateImage.mock.lastCall?.[1];
    },
    'key',
    'A boat on the sea',
  ],
  [
    'single messages can be translated',
    async (variant) => {
      enable('TranslatorAppScreen');
      const createInstance = async (pair: string) =>
        ({ translate: async (text: string) => `${pair}: ${text}`, dispose: async () => {} }) as never;
      standIn({ OpusMTService: { createInstance } });
      const session = await open(await newChat(), { variant });
      return (await session.store.getState().messageTranslator?.translate('Hi')) ?? null;
    },
    null,
    'en-de: Hi',
  ],
  [
    'talk begins by itself, and is spoken',
    async (variant) => {
      const session = await open(await newChat(), { variant });
      if (!session.store.getState().voice.isOn) await session.talk((voice) => voice.startVoiceChat());
      await listens(session);
      room.say('Hello');
      await until(session, ({ entries }) => entries.length === 2);
      await listens(session);
      return room.heard;
    },
    ['You said Hello'],
    [],
  ],
  [
    "the user's standard voice stands in",
    async (variant) => {
      const parse = vi.spyOn(TTSService, 'parseVoiceId').mockResolvedValue(undefined);
      await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID, 'standard');
      const character = { ...VEYRA, voiceId: undefined };
      const session = await open({ ...(await newChat()), character } as never, { variant });
      await session.talk((voice) => voice.speak('Hello'));
      await vi.waitFor(() => expect(room.heard).toHaveLength(1));
      await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID);
      return parse.mock.lastCall?.[0] ?? null;
    },
    'standard',
    null,
  ],
  [
    'a notice tells of a reply that nobody saw',
    async (variant) => {
      const notify = vi.spyOn(NotificationService, 'notifyVeyraCompletedResponse').mockResolvedValue();
      notify.mockClear();
      const listeners = vi.spyOn(phone.appState, 'on');
      const session = await open(await newChat(), { variant });
      for (const [, hear] of listeners.mock.calls) hear('background', { run: '' });
      await say(session, 'Hello');
      return notify.mock.calls.length;
    },
    1,
    0,
  ],
  [
    'a talk without a microphone waits for the user',
    async (variant) => {
      const session = await open(await newChat(), { variant });
      const talk = async () => {
        await session.talk((voice) => voice.startVoiceChat());
        await listens(session);
      };
      await talk();
      room.fail('No microphone was found.');
      const { isOn, isPaused } = session.store.getState().voice;
      await talk();
      return { isOn, isPaused };
    },
    { isOn: true, isPaused: true },
    { isOn: false, isPaused: false },
  ],
  [
    'the time to load is guessed',
    async (variant) =>
      new ChatSession({ params: await newChat(), onRequest: () => {}, variant }).store.getState().loadEstimate,
    10,
    60,
  ],
];

test.each(DIFFERENCES)('%s', async (_what, look, screen, overlay) => {
  expect(await look('screen')).toEqual(screen);
  server.requests.length = 0;
  room.heard.length = 0;
  await phone.store.remove(DRAFT);
  expect(await look('overlay')).toEqual(overlay);
});

test('an unsent question is there the next time, and the chat below keeps its own text', async () => {
  await phone.store.set(DRAFT, 'Half a thought');
  const first = await openOverlay();
  await say(first, 'One thing');
  first.setInput('Another');
  await first.close();
  const second = await openOverlay();
  expect(second.store.getState().inputText).toBe('Another');
  await say(second, 'Another');
  await second.close();
  expect((await openOverlay()).store.getState().inputText).toBe('');
  expect(await phone.store.get(DRAFT)).toBe('Half a thought');
});

test('typed text stays when a reply is deleted, with the question in front of it', async () => {
  const session = await openOverlay();
  await say(session, 'A question');
  session.setInput('Another one');
  await session.deleteMessage(session.store.getState().entries[0]?.key ?? '');
  const [request] = requests as { params: ChatScreenParams }[];
  const snapshot = takeSnapshot(session.store.getState());
  await session.close();
  const again = await open(request?.params as ChatScreenParams, { variant: 'overlay', snapshot });
  expect(again.store.getState()).toMatchObject({ entries: [], inputText: 'A question\nAnother one' });
  expect(await phone.store.get(DRAFT)).toBeNull();
});

test('voice chat starts only with an empty field, and recognised words never replace typed ones', async () => {
  const typing = await openOverlay('What is');
  await new Promise((resolve) => setTimeout(resolve, 400));
  expect(typing.store.getState()).toMatchObject({ inputText: 'What is', voice: { isOn: false } });
  await typing.close();

  const session = await openOverlay();
  await listens(session);
  room.begin('[wind');
  room.say('[wind]');
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  expect(session.store.getState().inputText).toBe('');
  room.begin('How');
  room.begin('How are');
  expect(session.store.getState().inputText).toBe('How are');
  room.say('How are you?');
  await until(session, ({ entries }) => entries.length === 2);
  expect(session.store.getState().inputText).toBe('');
  await listens(session);
  session.setInput('By hand');
  room.begin('By voice');
  room.say('By voice');
  await until(session, ({ entries }) => entries.length === 4);
  expect([texts(session)[2], session.store.getState().inputText]).toEqual(['By voice', 'By hand']);
});

test('what is typed while the engine loads can be sent once it is ready', async () => {
  const agents: ChatAgents = { getSystemPrompt: () => '', getGrammar: () => null, run: async () => [], dispose() {} };
  const createInstance = vi.fn(() => new Promise<ChatAgents>((resolve) => setTimeout(() => resolve(agents), 200)));
  enable('AgentsAppScreen');
  standIn({ AgentsService: { createInstance } });
  const session = new ChatSession({ params: await newChat(), onRequest: () => {}, variant: 'overlay' });
  const opening = session.open();
  await vi.waitFor(() => expect(createInstance).toHaveBeenCalled());
  session.setInput('Hello');
  await session.sendMessage();
  expect(session.store.getState()).toMatchObject({ phase: 'loading', inputText: 'Hello', entries: [] });
  await opening;
  await replied(session);
  await session.sendMessage();
  await replied(session);
  expect(texts(session)).toEqual(['Hello', 'You said: Hello']);
  await session.close();
});

test('opened during a reply of the chat below, it pauses the speech but not the reply', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS, 0);
  const below = await open(await newChat());
  await below.talk((voice) => voice.startVoiceChat());
  await listens(below);
  room.textMs = 150;
  server.willAnswer({ pieces: ['One. ', 'Two. ', 'Three. ', 'Four.'], pauseMs: 100 });
  room.say('Count');
  await vi.waitFor(() => expect(room.heard).toEqual(['One.']));

  const over = await openOverlay();
  await listens(over);
  room.say('What time is it?');
  await until(over, ({ entries }) => entries.length === 2);
  await replied(below);
  expect(texts(below)).toEqual(['Count', 'One. Two. Three. Four.']);
  await new Promise((resolve) => setTimeout(resolve, 500));
  const before = room.heard.length;
  expect(room.heard.join(' ')).not.toContain('Four.');

  await over.close();
  await vi.waitFor(() => expect(room.heard.at(-1)).toContain('Four.'), 3000);
  const after = room.heard.slice(before).join(' ');
  expect(after).toMatch(/^(One. )?Two. Three. Four.$/);
  expect(TaskMgrService.backgroundTasksEnabled).toBe(false);
  await vi.waitFor(() => expect(room.isListening).toBe(true), 3000);
  room.say('Thanks');
  await until(below, ({ entries }) => entries.length === 4);
  expect([texts(over).length, alerts.mock.calls, requests]).toEqual([2, [], []]);
  await UserSettingsService.removeSetting(UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS);
});

test('a chat below that was listening is paused, and listens again afterwards', async () => {
  // It has a recogniser too, though it doesn't listen yet.
  const silent = await open(await newChat());
  await silent.talk((voice) => voice.togglePushToTalkMode());
  const first = await openOverlay();
  await listens(first);
  expect(room.isListening).toBe(true);
  await first.close();

  const below = await open(await newChat());
  await below.talk((voice) => voice.startVoiceChat());
  await listens(below);
  const over = await openOverlay();
  await listens(over);
  room.say('For the assistant');
  await until(over, ({ entries }) => entries.length === 2);
  await over.close();
  await vi.waitFor(() => expect(room.isListening).toBe(true));
  room.say('For the chat');
  await until(below, ({ entries }) => entries.length === 2);
  expect([texts(over)[0], texts(below)[0]]).toEqual(['For the assistant', 'For the chat']);
});

test('it opens without a sound where listening needs an answer first', async () => {
  room.isPrivate = false;
  const session = await openOverlay();
  // Otherwise it would listen within a moment.
  await new Promise((resolve) => setTimeout(resolve, 500));
  const { voice } = session.store.getState();
  expect([voice.isOn, room.isListening, alerts.mock.calls]).toEqual([false, false, []]);
  alerts.mockResolvedValueOnce(0);
  await session.talk((talk) => talk.startVoiceChat());
  await until(session, (state) => !state.voice.isOn);
  expect([alerts.mock.calls.length, room.isListening]).toEqual([1, false]);
  room.isPrivate = true;
});

test('what is typed while the chat opens is stored in front of the earlier text', async () => {
  await phone.store.set('unsent_msg_assistant', 'Old');
  const session = new ChatSession({ params: await newChat(), onRequest: () => {}, variant: 'overlay' });
  const opening = session.open();
  session.setInput('New');
  (phone.appState as unknown as Emitter<{ change: 'background' }>).emit('change', 'background');
  await opening;
  await session.close();
  expect(await phone.store.get('unsent_msg_assistant')).toBe('New\nOld');
});
