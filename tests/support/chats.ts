import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest';
import { VEYRA } from '../../app/models/characters/CHARACTERS.ts';
import { CLOUD_PROMPT_SETTINGS } from '../../app/models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../app/models/User.ts';
import { buildChatScreenParamsFromCharacter } from '../../app/services/characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../../app/services/chat/ChatScreenParams.ts';
import { ChatSession } from '../../app/services/chat/session/ChatSession.ts';
import type { ChatSessionOptions } from '../../app/services/chat/session/ChatSessionOptions.ts';
import type { ChatSessionState } from '../../app/services/chat/session/ChatSessionState.ts';
import { ASSISTANT_DRAFT, deleteDrafts } from '../../app/services/chat/turns/Draft.ts';
import type { ScreenRequest } from '../../app/services/chat/turns/ScreenRequest.ts';
import { Database } from '../../app/services/database/Database.ts';
import { UserSettingsService } from '../../app/services/settings/UserSettingsService.ts';
import { makeStartFolders } from '../../app/services/startup/storageFolders.ts';
import { phone } from '../../phone/ports/phone.ts';
import { OpenAiServer } from './openAiServer.ts';

// For tests of chats with one character and a cloud engine.

export const server = await OpenAiServer.start();
/** Requests of the open chats to their screens. */
export const requests: ScreenRequest[] = [];
/** Presses the last button of alerts with two buttons. */
export const alerts = vi.fn(async (_title: string, _message?: string) => 1);
const opened: ChatSession[] = [];

export const ENGINE: InferenceSettings = {
  ...DEFAULT_INFERENCE_SETTINGS,
  type: 'openai',
  modelPath: server.chatEndpoint,
  apiKey: 'secret-key-1234',
  apiModel: 'test-model',
  promptSettings: CLOUD_PROMPT_SETTINGS,
};

beforeAll(async () => {
  await makeStartFolders();
  await UserSettingsService.saveInferenceSettings(ENGINE);
});
beforeEach(() => {
  server.requests.length = 0;
  requests.length = 0;
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(async () => {
  vi.restoreAllMocks();
  await Promise.all(opened.splice(0).map((session) => session.close()));
  await deleteDrafts('veyra', ASSISTANT_DRAFT);
});
afterAll(() => server.close());

export const newChat = () => buildChatScreenParamsFromCharacter(VEYRA, null, 'Hello, it is {{time}}.');

export async function open(params: ChatScreenParams, options: Partial<ChatSessionOptions> = {}): Promise<ChatSession> {
  const session = new ChatSession({ params, onRequest: (request) => void requests.push(request), ...options });
  opened.push(session);
  await session.open();
  await until(session, ({ phase }) => phase !== 'loading');
  return session;
}

export function until(session: ChatSession, isSo: (state: ChatSessionState) => boolean): Promise<ChatSessionState> {
  return vi.waitFor(
    () => {
      const state = session.store.getState();
      if (!isSo(state)) throw new Error(`Still waiting with ${JSON.stringify(texts(session))}`);
      return state;
    },
    { interval: 5 },
  );
}

export const replied = (session: ChatSession) => until(session, ({ phase }) => phase === "user's turn");

export async function say(session: ChatSession, text: string): Promise<void> {
  await session.sendMessage(text);
  await replied(session);
}

/** The visible messages, oldest first. */
export const texts = (session: ChatSession) =>
  session.store
    .getState()
    .entries.map((entry) => entry.displayMsg ?? entry.message)
    .reverse();

export async function stored({ sessionId }: ChatScreenParams): Promise<string[]> {
  const database = await Database.getInstance();
  return (await database.findChatHistoryBySessionId(sessionId)).map(({ message }) => message);
}

/** The turns of the latest request, after system prompt and greeting. */
export const asked = () =>
  server.requests
    .at(-1)
    ?.body.messages.map(({ content }: { content: string }) => content)
    .slice(2);
