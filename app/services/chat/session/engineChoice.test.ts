import { expect, test, vi } from 'vitest';
import { ENGINE, newChat, open, requests, say, server, texts, until } from '../../../../tests/support/chats.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ChatSession } from './ChatSession.ts';

type Engines = Awaited<ReturnType<typeof UserSettingsService.getInferenceSettings>>;

/** From now on these are the character's engines. */
const attach = (...engines: InferenceSettings[]) =>
  vi.spyOn(UserSettingsService, 'getInferenceSettings').mockResolvedValue(engines as Engines);

const model = () => server.requests.at(-1)?.body.model;
const other = { ...ENGINE, apiModel: 'other-model' };

test('an engine that was changed in the settings is used from the next message on, and the messages stay', async () => {
  const session = await open(await newChat());
  await say(session, 'One');
  await session.regenerate();
  await until(session, ({ phase }) => phase === "user's turn");
  const { entries, alternatives } = session.store.getState();
  await session.comeBack();
  expect(session.store.getState().phase).toBe("user's turn");

  attach(other);
  session.comeBack();
  await say(session, 'Two');
  expect(model()).toBe('other-model');
  expect(texts(session)).toHaveLength(4);
  expect(session.store.getState().entries.slice(2)).toEqual(entries);
  expect(alternatives).toHaveLength(1);

  const modelPath = `${ENGINE.modelPath}/moved`;
  await session.selectInferenceSettings({ ...other, modelPath });
  const { sessionId } = session.store.getState().entries[0] ?? expect.fail();
  const group = await (await Database.getInstance()).findChatHistoryGroupBySessionId(sessionId);
  expect(group?.metaData).toContain(modelPath);
});

test('a reply that runs while the engine is changed comes to its end, the next message goes to the new one', async () => {
  const session = await open(await newChat());
  server.willAnswer({ pieces: ['Long ', 'reply'], pauseMs: 100 });
  await session.sendMessage('One');
  attach(other);
  const back = session.comeBack();
  await until(session, ({ streaming }) => Boolean(streaming?.message));
  await back;
  expect(texts(session)).toEqual(['One', 'Long reply']);
  await until(session, ({ phase }) => phase === "user's turn");
  await say(session, 'Two');
  expect(model()).toBe('other-model');
});

test('a chat whose engine did not start works after the settings are corrected', async () => {
  attach({ ...ENGINE, type: 'unheard of' as never });
  const session = new ChatSession({ params: await newChat(), onRequest: () => {} });
  await session.open();
  expect(session.store.getState()).toMatchObject({ phase: 'loading', engineError: expect.stringContaining('unheard') });
  attach(ENGINE);
  await session.comeBack();
  await say(session, 'Hello');
  expect(texts(session)).toEqual(['Hello', 'You said: Hello']);
  await session.close();
});

test('the choice among several engines holds until one of them changes', async () => {
  attach(ENGINE, other);
  const params = await newChat();
  const session = new ChatSession({ params, onRequest: (request) => void requests.push(request) });
  await session.open();
  expect(session.store.getState().engineChoices).toEqual([ENGINE, other]);
  await session.selectInferenceSettings(other);
  await say(session, 'Hello');
  const { inferenceSettings } = session.store.getState();
  await session.close();

  const again = await open(params, { snapshot: { inferenceSettings } });
  expect(again.store.getState().engineChoices).toEqual([]);
  await say(again, 'And?');
  expect(model()).toBe('other-model');

  attach(ENGINE, { ...other, apiModel: 'third-model' });
  await again.comeBack();
  expect(again.store.getState()).toMatchObject({ phase: 'loading', engineChoices: [{}, { apiModel: 'third-model' }] });
  await again.sendMessage('Too early');
  expect(server.requests).toHaveLength(2);
});
