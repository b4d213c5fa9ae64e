import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Device } from '../../../../phone/device/device.ts';
import { withoutPage } from '../../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../../phone/ports/phone.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { startDevice } from '../../../../tests/support/testDevice.ts';
import { LLAMACPP_LOG_PATH, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { buildChatScreenParamsFromCharacter } from '../../characters/buildChatScreenParams.ts';
import { Database } from '../../database/Database.ts';
import { deleteOutdatedStates } from '../../engines/clearLLMCaches.ts';
import { deleteChat } from '../../history/storedChats.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { makeStartFolders } from '../../startup/storageFolders.ts';
import { ChatSession } from './ChatSession.ts';
import type { ChatSessionState } from './ChatSessionState.ts';

const MODEL = '/documents/models/tiny-chat.gguf';
const folder = await mkdtemp(join(tmpdir(), 'veyra-session-'));
let device: Device;

async function turnOn(): Promise<void> {
  device = await startDevice(folder);
  device.page.attach();
  connectPhone({ ...withoutPage(), ...device.ports });
  vi.spyOn(Database, 'getInstance').mockResolvedValue(new Database(await Database.initDB()));
}

beforeAll(async () => {
  await turnOn();
  await makeStartFolders();
  await phone.files.writeBytes(MODEL, await readFile('tests/fixtures/tiny-chat.gguf'));
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: MODEL });
  await UserSettingsService.saveSetting(UserSettingKey.TEMP_SETTING, 0);
  await UserSettingsService.saveSetting(UserSettingKey.DYN_TEMP_RANGE_SETTING, 0);
});

afterAll(async () => {
  await device.close();
  await rm(folder, { recursive: true, force: true });
});

const params = {
  ...(await buildChatScreenParamsFromCharacter(VEYRA, 'session', 'Hello.')),
  prompt: 'You are a friendly assistant.',
};

/** Sees every state, however short. */
function until({ store }: ChatSession, isSo: (state: ChatSessionState) => boolean): Promise<void> {
  return new Promise((resolve) => {
    const stop = store.subscribe((state) => look(state));
    const look = (state: ChatSessionState) => {
      if (!isSo(state)) return;
      stop();
      resolve();
    };
    look(store.getState());
  });
}

async function open(sessionId = params.sessionId): Promise<ChatSession> {
  const session = new ChatSession({ params: { ...params, sessionId }, onRequest: () => {} });
  await session.open();
  await until(session, ({ phase }) => phase !== 'loading');
  return session;
}

async function answerTo(session: ChatSession, text: string): Promise<string | undefined> {
  await session.sendMessage(text);
  await until(session, ({ phase }) => phase === "user's turn");
  return session.store.getState().entries[0]?.message;
}

test('a chat with a local model continues after every kind of interruption', async () => {
  let session = await open();
  await answerTo(session, 'My name is Tom');
  expect(await answerTo(session, 'What is the capital of France?')).toBe('The capital of France is Paris.');
  await session.continueReply();
  await until(session, ({ phase }) => phase === "user's turn");
  expect(session.store.getState().entries).toHaveLength(4);

  // The page was away for a moment: its chat loops have ended.
  device.page.detach();
  device.page.attach();
  expect(await answerTo(session, 'What is my name?')).toBe('Your name is Tom.');
  expect(session.store.getState().entries).toHaveLength(6);

  await session.sendMessage('What is the capital of France?');
  await until(session, ({ streaming }) => Boolean(streaming?.message));
  const arrived = session.store.getState().streaming?.message ?? '';
  await device.close();
  await turnOn();
  session = await open();
  const { entries } = session.store.getState();
  expect(entries).toHaveLength(8);
  expect(entries[1]?.message).toBe('What is the capital of France?');
  expect(entries[0]?.message.startsWith(arrived.trim().split(' ')[0] ?? '-')).toBe(true);
  expect(await answerTo(session, 'What is my name?')).toBe('Your name is Tom.');
  await session.close();
});

test('a text that is too long for the model is not sent, and the user learns why', async () => {
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const session = await open();
  await answerTo(session, 'My name is Tom');
  const chapter = `Who is this about? ${'the little dog ran home to the small house by the sea. '.repeat(1000)}`;
  expect(await answerTo(session, chapter)).toBe(chapter.trim());
  expect(session.store.getState().entries[0]).toMatchObject({ unsent: true });
  expect(show.mock.calls).toEqual([
    ['Error sending message', expect.stringMatching(/^This text is too long for the model: about \d+ %/)],
  ]);
  expect(await answerTo(session, 'What is my name?')).toBe('Your name is Tom.');
  session.setInstruction('What is the capital of France?');
  await session.regenerate();
  await until(session, ({ phase }) => phase === "user's turn");
  expect(session.store.getState().entries[0]?.message).toBe('The capital of France is Paris.');
  await session.close();
  vi.mocked(phone.alerts.show).mockRestore();
});

test("what was edited out of the newest reply is in no state of the engine, and the rest needn't be read again", async () => {
  const id = 'edited';
  const file = `${SESSIONS_LOCAL_FILE_PATH_BASE}/${id}`;
  const log = `${LLAMACPP_LOG_PATH}${id}.log`;
  const storedTokens = async () => {
    const content = atob(await phone.files.readBase64(file));
    return atob(/"tokens":"([^"]*)"/.exec(content)?.[1] ?? '');
  };
  const close = async (session: ChatSession) => {
    await session.close();
    await vi.waitFor(async () => expect(await phone.files.readText(log)).toContain('closed'));
  };
  const edit = (session: ChatSession, text: string) =>
    session.saveMessageEdit(session.store.getState().entries[0]?.key ?? '', text);
  const first = await open(id);
  await answerTo(first, 'My name is Tom');
  const reply = await answerTo(first, 'What colour is snow?');
  await close(first);
  const before = await storedTokens();
  const ofReply = before.slice(-12);

  const session = await open(id);
  await edit(session, 'Hello.');
  await vi.waitFor(async () => expect(await storedTokens()).toBe(''));
  await vi.waitFor(async () => expect(await phone.files.exists(`${file}.outdated`)).toBe(false));
  await close(session);
  const kept = await storedTokens();
  expect([reply, kept.includes(ofReply), before.startsWith(kept)]).toEqual(['Snow is white.', false, true]);

  const again = await open(id);
  await vi.waitFor(async () => expect(await phone.files.readText(log)).toMatch(/read \d tokens/));
  expect(await answerTo(again, 'What is my name?')).toBe('Your name is Tom.');
  // The page closes before the engine has heard of it.
  vi.spyOn(phone.LlamaCpp, 'repl_send_msg').mockReturnValueOnce(new Promise(() => {}));
  void edit(again, 'Hello.');
  await vi.waitFor(async () => expect(await phone.files.exists(`${file}.outdated`)).toBe(true));
  await close(again);
  await vi.waitFor(async () => expect(await phone.files.exists(file)).toBe(false));
});

test('what was deleted leaves the state of the engine also when the page is gone before the chat has reloaded', async () => {
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  const files = async () => (await phone.files.list(SESSIONS_LOCAL_FILE_PATH_BASE)).map(({ name }) => name);
  const session = await open();
  await answerTo(session, 'My name is Tom');
  await session.deleteMessage(session.store.getState().entries.at(-1)?.key ?? '');
  await session.close();
  const log = `${LLAMACPP_LOG_PATH}${params.sessionId}.log`;
  await vi.waitFor(async () => expect(await phone.files.readText(log)).toContain('closed'));
  expect(await files()).toContain(params.sessionId);
  await deleteOutdatedStates();
  expect(await files()).toEqual([]);

  // Nobody opens the app again for a long time. The engine may have ended before the page is gone.
  for (const endsFirst of [false, true]) {
    const again = await open();
    await vi.waitFor(async () => expect(await files()).toEqual([params.sessionId]));
    await answerTo(again, 'My name is Tom');
    await again.deleteMessage(again.store.getState().entries.at(-1)?.key ?? '');
    expect(await files()).toContain(`${params.sessionId}.outdated`);
    if (endsFirst) {
      await again.close();
      await vi.waitFor(async () => expect(await phone.files.readText(log)).toContain('closed'));
    }
    device.page.detach();
    await vi.waitFor(async () => expect(await files()).toEqual([]));
    device.page.attach();
    await again.close();
  }
  vi.mocked(phone.alerts.show).mockRestore();
});

test('what was deleted during a reply is in no state of the engine when the chat is left then', async () => {
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  const file = `${SESSIONS_LOCAL_FILE_PATH_BASE}/${params.sessionId}`;
  const session = await open();
  await answerTo(session, 'My name is Tom');
  await session.sendMessage('Count to ten');
  await until(session, ({ streaming }) => Boolean(streaming?.message));
  expect(await phone.files.exists(file)).toBe(true);
  const oldest = session.store.getState().entries.at(-1);
  const isStored = async () => {
    const database = await Database.getInstance();
    const messages = await database.findChatHistoryBySessionId(params.sessionId, 0, null, 100);
    return messages.some(({ id }) => id === oldest?.id);
  };
  expect(await isStored()).toBe(true);
  void session.deleteMessage(oldest?.key ?? '');
  await vi.waitFor(async () => expect(await isStored()).toBe(false));
  await vi.waitFor(async () => expect(await phone.files.exists(`${file}.outdated`)).toBe(true));
  await session.close();
  const log = `${LLAMACPP_LOG_PATH}${params.sessionId}.log`;
  await vi.waitFor(async () => expect(await phone.files.readText(log)).toContain('closed'));
  await vi.waitFor(async () => expect(await phone.files.exists(file)).toBe(false));
  vi.mocked(phone.alerts.show).mockRestore();
});

test('the engine cache of a chat that is deleted while open is deleted too', async () => {
  const session = await open();
  await answerTo(session, 'My name is Tom');
  await deleteChat(params.sessionId, []);
  await session.close();
  const again = await open();
  await vi.waitFor(async () =>
    expect(await phone.files.exists(`${SESSIONS_LOCAL_FILE_PATH_BASE}/${params.sessionId}`)).toBe(false),
  );
  await again.close();
});

test("a reply without words behind an agent's result doesn't double the one before it, nor keep its edited words", async () => {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValueOnce(['AgentsAppScreen']);
  const nothing = { output: 'It is done.', grammar: 'root ::= ""' };
  const run = async (text: string) => (text === 'Snow is white.' ? [nothing] : []);
  standIn({
    AgentsService: {
      createInstance: async () => ({ getSystemPrompt: () => '', getGrammar: () => null, run, dispose() {} }),
    },
  });
  const session = await open('wordless');
  const send = vi.spyOn(phone.LlamaCpp, 'repl_send_msg');
  const start = vi.spyOn(phone.LlamaCpp, 'repl_start');
  expect(await answerTo(session, 'What colour is snow?')).toBe('Snow is white.');
  expect(await answerTo(session, 'What colour is snow?')).toBe('Snow is white.');
  expect(send.mock.calls.map(([text]) => text).join()).not.toContain('white');
  expect(start).not.toHaveBeenCalled();

  await session.saveMessageEdit(session.store.getState().entries[0]?.key ?? '', 'Snow is cold.');
  await answerTo(session, 'What is the capital of France?');
  const { prompt } = start.mock.lastCall?.[0] ?? expect.fail();
  expect(prompt.match(/Snow is \w+/g)).toEqual(['Snow is white', 'Snow is cold']);
  await session.close();
});
