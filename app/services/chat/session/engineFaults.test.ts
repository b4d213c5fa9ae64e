import { beforeEach, expect, test, vi } from 'vitest';
import { NO_ANSWER } from '../../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { alerts, newChat, open, say, stored, texts, until } from '../../../../tests/support/chats.ts';
import { standIn } from '../../../../tests/support/standIn.ts';
import { EVENT_DEVICE_BACK, EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatAgents } from '../../subsystems.ts';
import type { MessageListener } from '../ChatService.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import type { ChatSession } from './ChatSession.ts';

/** An engine that does what the test says, and nothing by itself. */
const engine = vi.hoisted(() => ({
  starts: [] as ChatStart[],
  isSlow: false,
  say: (_piece: string): void => {},
  end: (): void => {},
  fail: (_report: string): void => {},
  stopGenerating: vi.fn(async () => {}),
}));

vi.mock('../replies/startREPL.ts', () => ({
  async startREPL(start: ChatStart) {
    engine.starts.push(start);
    engine.end = start.onReady;
    if (!engine.isSlow) setTimeout(start.onReady);
    return {
      sendMessage: async () => {},
      regenLastMessage: async () => {},
      continueLastMessage: async () => {},
      stopGenerating: engine.stopGenerating,
      onMessage: (listener: MessageListener) => {
        engine.say = (piece) => listener(piece, piece);
      },
      onError: (listener: (report: string) => void) => {
        engine.fail = listener;
      },
      onProgress: () => {},
      onStats: () => {},
      dispose: () => {},
    };
  },
}));

/** The missing model is being downloaded until the test says that it is there. */
const download = vi.hoisted(() => ({ isWaitedFor: false, finish: (): void => {} }));

vi.mock('../../firstrun/catalogueModels.ts', () => ({
  findDownloadLink: () => 'https://models.test/model.gguf',
  isDownloading: async () => true,
  waitForModel: () =>
    new Promise<void>((resolve) => {
      download.isWaitedFor = true;
      download.finish = resolve;
    }),
}));

beforeEach(() => {
  engine.starts.length = 0;
});

async function talk() {
  const params = await newChat();
  const session = await open(params);
  const ask = async (text: string) => {
    await session.sendMessage(text);
    await until(session, ({ phase }) => phase === 'replying');
  };
  return { params, session, ask, isOver: () => until(session, ({ phase }) => phase === "user's turn") };
}

function useAgents() {
  vi.spyOn(UserSettingsService, 'getEnabledApps').mockResolvedValue(['AgentsAppScreen']);
  const run = vi.fn<ChatAgents['run']>(async () => []);
  const agents = { getSystemPrompt: () => '', getGrammar: () => null, run, dispose() {} };
  standIn({ AgentsService: { createInstance: async () => agents } });
  return run;
}

test.each<[name: string, act: (stop: () => Promise<void>) => unknown]>([
  ['was stopped', (stop) => stop()],
  ['has failed', () => engine.fail('out of order')],
])('an engine that %s and never reports the end of its reply is started again', async (_name, act) => {
  const { session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('Half');
  act(() => session.stopGenerating());
  await isOver();
  expect(texts(session)).toEqual(['Hello', 'Half']);
  await ask('Go on');
  expect(engine.starts).toHaveLength(2);
  expect(engine.starts[1]?.history.map(({ message }) => message)).toEqual(['Hello', 'Half']);
});

test('a stopped reply that ends at once leaves the next one its time', async () => {
  const { session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('Half');
  engine.stopGenerating.mockImplementationOnce(async () => engine.end());
  await session.stopGenerating();
  await isOver();
  await ask('Go on');
  await new Promise((resolve) => setTimeout(resolve, 5200));
  expect(session.store.getState().phase).toBe('replying');
});

test('an engine that fails to load while a message is prepared is started again for it', async () => {
  const run = useAgents();
  const { params, session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('Hi!');
  engine.end();
  await isOver();
  // A message from outside, which the engine must read.
  engine.isSlow = true;
  const arrived = {
    sessionId: params.sessionId,
    timestamp: Date.now() + 1,
    characterId: 'veyra',
    message: 'Still up?',
  };
  await (await Database.getInstance()).insertChatHistory(arrived);
  deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  await vi.waitFor(() => expect(engine.starts).toHaveLength(2));
  engine.isSlow = false;
  run.mockImplementationOnce(async () => {
    engine.fail('std::bad_alloc');
    return [];
  });
  await ask('Yes');
  engine.say('Good');
  engine.end();
  await isOver();
  expect(texts(session)).toEqual(['Hello', 'Hi!', 'Still up?', 'Yes', 'Good']);
});

test('a model that arrives after another one was chosen does not end its reply', async () => {
  const { session, ask, isOver } = await talk();
  engine.fail('failed to initialize llama model');
  await vi.waitFor(() => expect(download.isWaitedFor).toBe(true));
  await ask('Hello');
  download.finish();
  await until(session, ({ isDownloading }) => !isDownloading);
  await new Promise((resolve) => setTimeout(resolve, 50));
  engine.say('Hi!');
  engine.end();
  await isOver();
  expect(texts(session)).toEqual(['Hello', 'Hi!']);
  expect(engine.starts).toHaveLength(1);
});

test('agents do not act on a message after "Stop", nor after the chat was closed', async () => {
  const run = useAgents();
  const database = await Database.getInstance();
  const insert = database.insertChatHistory.bind(database);
  for (const end of ['stopGenerating', 'close'] as const) {
    const { session } = await talk();
    vi.spyOn(database, 'insertChatHistory').mockImplementationOnce(async (message) => {
      void session[end]();
      return insert(message);
    });
    await session.sendMessage('Wake me at six');
    await until(session, ({ phase, streaming }) => phase !== 'stopping' && (phase === 'closed' || !streaming));
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  expect(run).not.toHaveBeenCalled();
});

test('a reply that begins while messages are imported is not among them', async () => {
  const { params, session, ask } = await talk();
  await ask('Hello');
  const uri = 'file:///temporary/late.json';
  await phone.files.writeText(uri, '{"internal":[["Who is it?","Me"]]}');
  vi.spyOn(phone.documents, 'pick').mockResolvedValue({
    cancelled: false,
    files: [{ name: 'late.json', uri, size: 1 }],
  });
  const importing = session.importChatHistory();
  await vi.waitFor(async () => expect(await stored(params)).toEqual(['Who is it?', 'Me']), { interval: 5 });
  await new Promise((resolve) => setTimeout(resolve, 50));
  engine.say('Late');
  await importing;
  await session.close();
  expect(await stored(params)).toEqual(['Who is it?', 'Me']);
});

test('a reply that was stored just before the connection broke is there once', async () => {
  const { params, ask, isOver } = await talk();
  await ask('Hello');
  const database = await Database.getInstance();
  const insert = database.insertChatHistory.bind(database);
  vi.spyOn(database, 'insertChatHistory').mockImplementationOnce(async (message) => {
    await insert(message);
    throw new Error("Veyra isn't running.");
  });
  engine.say('Half');
  await vi.waitFor(async () => expect(await stored(params)).toEqual(['Hello', 'Half']));
  engine.say(' and whole');
  engine.end();
  await isOver();
  await vi.waitFor(async () => expect(await stored(params)).toEqual(['Hello', 'Half and whole']));
});

test('another version is stored once it has ended; until then the complete one is', async () => {
  const { params, session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('First');
  engine.end();
  await isOver();
  await session.regenerate();
  engine.say('Sec');
  await new Promise((resolve) => setTimeout(resolve, 1200));
  expect(await stored(params)).toEqual(['Hello', 'First']);
  await session.close();
  expect(await stored(params)).toEqual(['Hello', 'First']);

  const again = await open(params);
  await again.regenerate();
  engine.say('Second');
  engine.end();
  await until(again, ({ phase }) => phase === "user's turn");
  await again.close();
  expect(await stored(params)).toEqual(['Hello', 'Second']);
});

test.each<[name: string, act: (session: ChatSession) => unknown, kept: string[]]>([
  ['the chat is left', () => {}, ['Hello', 'First']],
  ['the user looks at both', lookAtBoth, ['Hello', 'First']],
  ['another one is stopped too', (session) => stopRegeneration(session, 'Th'), ['Hello', 'First']],
  ['the engine refuses to continue it', (session) => session.continueReply().then(engine.end), ['Hello', 'First']],
  ['it is deleted', (session) => session.deleteMessage(newestKey(session)), ['Hello', 'First']],
  ['a message arrives from outside', receive, ['Hello', 'First', 'Still up?']],
  ['the user answers it', (session) => session.sendMessage('Go on'), ['Hello', 'Sec', 'Go on']],
  ['the user edits it', (session) => session.saveMessageEdit(newestKey(session), 'Second'), ['Hello', 'Second']],
  ['it is continued', (session) => session.continueReply().then(() => engine.say('ond')), ['Hello', 'Second']],
])('a stopped version is stored only when the chat goes on from it: %s', async (_name, act, kept) => {
  const { params, session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('First');
  engine.end();
  await isOver();
  await stopRegeneration(session, 'Sec');
  expect(session.store.getState()).toMatchObject({ entries: [{ message: 'Sec' }, {}], chosenPage: 0 });
  expect(session.store.getState().alternatives.map(({ message }) => message)).toEqual(['First']);
  await act(session);
  await session.close();
  expect(await stored(params)).toEqual(kept);
});

const newestKey = (session: ChatSession) => session.store.getState().entries[0]?.key ?? '';

function lookAtBoth(session: ChatSession): void {
  for (const page of [1, 0]) session.chooseVersion(page);
}

async function stopRegeneration(session: ChatSession, piece: string): Promise<void> {
  await session.regenerate();
  engine.say(piece);
  await session.stopGenerating();
  engine.end();
  await until(session, ({ phase }) => phase === "user's turn");
}

async function receive(session: ChatSession): Promise<void> {
  const { sessionId = '' } = session.store.getState().entries[0] ?? {};
  const arrived = { sessionId, timestamp: Date.now() + 1, characterId: 'veyra', message: 'Still up?' };
  await (await Database.getInstance()).insertChatHistory(arrived);
  deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  await until(session, ({ entries }) => entries.length === 3);
}

test('a continued reply is stored while it is written', async () => {
  const { params, session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('Once');
  engine.end();
  await isOver();
  await session.continueReply();
  engine.say(' upon');
  await vi.waitFor(async () => expect(await stored(params)).toEqual(['Hello', 'Once upon']));
  expect(session.store.getState().phase).toBe('replying');
});

test('continuing an older version keeps the newest one', async () => {
  const { session, ask, isOver } = await talk();
  await ask('Hello');
  engine.say('First');
  engine.end();
  await isOver();
  await session.regenerate();
  engine.say('Second');
  engine.end();
  await isOver();
  session.chooseVersion(1);
  await session.continueReply();
  engine.say(' and more');
  engine.end();
  await isOver();
  const { entries, alternatives } = session.store.getState();
  expect([entries[0], ...alternatives].map((version) => version?.message)).toEqual([
    'First and more',
    'Second',
    'First',
  ]);
});

test('a tool is not called again when its reply is continued', async () => {
  const run = useAgents();
  const { session, ask, isOver } = await talk();
  await ask('Write it down');
  engine.say('<tool_call>{}</tool_call>');
  engine.end();
  await isOver();
  await session.continueReply();
  engine.say(' Done.');
  engine.end();
  await isOver();
  expect(run.mock.calls.map(([text]) => text)).toEqual(['Write it down', '<tool_call>{}</tool_call>', ' Done.']);
});

test('"Stop" while the engine is being started again leaves the message, marked as not sent', async () => {
  const { session, ask, isOver } = await talk();
  await ask('Hello');
  engine.fail('out of order');
  await isOver();
  await session.sendMessage('Go on');
  await session.stopGenerating();
  await isOver();
  expect(session.store.getState().entries.map(({ message, unsent }) => [message, unsent])).toEqual([
    ['Go on', true],
    ['Hello', false],
  ]);
  expect(engine.starts).toHaveLength(1);
  expect(alerts).toHaveBeenCalledOnce();
  const sending = say(session, 'Still there?');
  await until(session, ({ phase }) => phase === 'replying');
  engine.say('Yes');
  engine.end();
  await sending;
  expect(session.store.getState().entries.some(({ unsent }) => unsent)).toBe(false);
});

test('a chat that was opened while the device was away starts when it is back', async () => {
  vi.spyOn(UserSettingsService, 'getInferenceSettings').mockRejectedValueOnce(new Error(NO_ANSWER));
  const opening = open(await newChat());
  await vi.waitFor(() => expect(alerts).toHaveBeenCalled());
  deviceEvents.emit(EVENT_DEVICE_BACK, undefined);
  expect((await opening).store.getState().phase).toBe("user's turn");
});
