import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Device } from '../../../phone/device/device.ts';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { startDevice } from '../../../tests/support/testDevice.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import type { ChatService, ChatServiceMessage } from './ChatService.ts';
import { ChatServiceUtils } from './ChatServiceUtils.ts';

const MODEL = '/documents/models/tiny-chat.gguf';
const SESSION = 'session';
const folder = await mkdtemp(join(tmpdir(), 'veyra-chat-'));
let device: Device;

async function turnOn(): Promise<void> {
  device = await startDevice(folder);
  connectPhone({ ...withoutPage(), ...device.ports });
}

beforeAll(async () => {
  await turnOn();
  await phone.files.makeFolder('/documents/models');
  await phone.files.writeBytes(MODEL, await readFile('tests/fixtures/tiny-chat.gguf'));
});

afterAll(async () => {
  await device.close();
  await rm(folder, { recursive: true, force: true });
});

/** A chat as its screen leads it: what is said is stored, and a new chat goes on from there. */
class Chat {
  private onReady = () => {};
  private constructor(
    readonly database: Database,
    private engine?: ChatService,
  ) {}

  static async open(): Promise<Chat> {
    const database = new Database(await Database.initDB());
    const chat = new Chat(database);
    const history = await database.findChatHistoryBySessionId(SESSION);
    const loaded = chat.untilReady();
    chat.engine = await ChatServiceUtils.startREPL({
      sessionId: SESSION,
      promptCacheId: VEYRA.id,
      systemPrompt: 'You are a friendly assistant.',
      inferenceSettings: { ...DEFAULT_INFERENCE_SETTINGS, modelPath: MODEL },
      history: history.map(({ characterId, message }) => ({ fromUser: characterId === 'user', message })),
      character: VEYRA,
      greeting: '',
      samplerPreset: { ...(await ChatServiceUtils.getSamplerSettings()), temp: 0, dynamicTempRange: 0 },
      onReady: () => chat.onReady(),
    });
    chat.engine.onError((message) => console.error(message));
    await loaded;
    return chat;
  }

  /** The reply to what `start` asks for, joined from its pieces. */
  async reply(start: (engine: ChatService) => Promise<void>): Promise<string> {
    const engine = this.engine as ChatService;
    let text = '';
    let whole = '';
    engine.onMessage((fullText, piece) => {
      text += piece;
      whole = fullText;
    });
    const replied = this.untilReady();
    await start(engine);
    await replied;
    expect(text).toBe(whole);
    return text;
  }

  async say(message: string): Promise<string> {
    const turn: ChatServiceMessage = { role: 'user', msg: message, grammar: null, imgPath: null };
    const answer = await this.reply((engine) => engine.sendMessage([turn]));
    await this.store('user', message);
    await this.store(VEYRA.id, answer);
    return answer;
  }

  close(): void {
    this.engine?.dispose();
  }

  private async store(characterId: string, message: string): Promise<void> {
    await this.database.insertChatHistory({ sessionId: SESSION, characterId, message, timestamp: Date.now() });
  }

  private untilReady(): Promise<void> {
    return new Promise((done) => {
      this.onReady = done;
    });
  }
}

test('a model on this device remembers the user, also after a restart', async () => {
  let chat = await Chat.open();
  await chat.say('My name is Tom');
  expect(await chat.say('What is the capital of France?')).toBe('The capital of France is Paris.');
  await chat.say('Hello');
  expect(await chat.say('What is my name?')).toBe('Your name is Tom.');
  expect(await chat.reply((engine) => engine.regenLastMessage())).toBe('Your name is Tom.');
  expect(await chat.reply((engine) => engine.continueLastMessage('Your name'))).toBe(' is Tom.');
  chat.close();

  await device.close();
  await turnOn();
  chat = await Chat.open();
  expect(await chat.say('What is my name?')).toBe('Your name is Tom.');
  chat.close();
});

test('a question is read whole, however much was added to it', async () => {
  const chat = await Chat.open();
  const turn = (role: ChatServiceMessage['role'], msg: string): ChatServiceMessage => ({ role, msg });
  const added = turn('context', 'the little dog ran home to the small house by the sea. '.repeat(200));
  const batch = [added, turn('user', 'What is the capital of France?')];
  expect(await chat.reply((engine) => engine.sendMessage(batch))).toBe('The capital of France is Paris.');
  chat.close();
});

test('writes a text that doesn’t belong to the chat', async () => {
  const engine = await ChatServiceUtils.getChatService({
    sessionId: 'one-shot',
    systemPrompt: '',
    inferenceSettings: { ...DEFAULT_INFERENCE_SETTINGS, modelPath: MODEL },
    history: [],
    character: VEYRA,
    onReady: () => {},
  });
  let pieces = '';
  engine.onInfer((piece) => {
    pieces += piece;
  });
  const prompt = '<|im_start|>User\nWhat is the capital of France?<|im_end|>\n<|im_start|>Veyra\n';
  const text = await engine.infer(prompt, null);
  expect(text).toBe('The capital of France is Paris.');
  expect(pieces).toBe(text);
  engine.dispose();
});
