import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { alerts, ENGINE, newChat, open, requests, say, server, texts } from '../../../../tests/support/chats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { rememberMissingModels } from '../../engines/missingModels.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { ChatSession } from './ChatSession.ts';

const { SAVED_INFERENCE_SETTINGS } = UserSettingKey;
const modelPath = 'file:///documents/models/gone.gguf';
const saved = { ...DEFAULT_INFERENCE_SETTINGS, modelPath, title: 'Poet', attachedCharId: 'ann,veyra' };
const question = /"Poet".*gone\.gguf/;

test('a character whose saved engine has lost its model can go on with the current one, after a question', async () => {
  await UserSettingsService.saveSetting(SAVED_INFERENCE_SETTINGS, [saved]);
  alerts.mockResolvedValueOnce(2);
  const session = await open(await newChat());
  const buttons = ['Cancel', 'Choose a model', `Use test-model · ${new URL(server.url).host} instead`];
  expect(alerts.mock.calls).toEqual([
    ['The model is missing', expect.stringMatching(question), buttons.map((text) => expect.objectContaining({ text }))],
  ]);
  await say(session, 'Hello');
  expect(texts(session)).toEqual(['Hello', 'You said: Hello']);
  expect(await UserSettingsService.getSetting(SAVED_INFERENCE_SETTINGS)).toEqual([{ ...saved, attachedCharId: 'ann' }]);
});

test('without a current model only another one is offered, and after a restore the reason is said', async () => {
  await UserSettingsService.saveSetting(SAVED_INFERENCE_SETTINGS, [saved]);
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await rememberMissingModels();
  const session = new ChatSession({ params: await newChat(), onRequest: (request) => void requests.push(request) });
  await session.open();
  await vi.waitFor(() => expect(requests).toEqual([{ kind: 'replace', screen: 'InferenceSettingsScreen' }]));
  await session.close();
  const buttons = ['Cancel', 'Choose a model'].map((text) => expect.objectContaining({ text }));
  expect(alerts.mock.calls).toEqual([["Models aren't part of a backup", expect.stringMatching(question), buttons]]);
  await UserSettingsService.saveInferenceSettings(ENGINE);
});

test.each([
  ['the current engine', undefined, /^"cut.gguf" is damaged[^"]*$/],
  ['a saved engine, which is named', 'veyra', /^"cut.gguf" is damaged.*\n\n.*"Poet"/],
])('a damaged model of %s is called so, and another one can be chosen', async (_, attachedCharId, text) => {
  await phone.files.writeText('/documents/models/cut.gguf', 'GGUF\x03');
  const settings = { ...saved, modelPath: 'file:///documents/models/cut.gguf', attachedCharId: null };
  const engines = attachedCharId ? [{ ...settings, attachedCharId }] : [];
  await UserSettingsService.saveSetting(SAVED_INFERENCE_SETTINGS, engines);
  await UserSettingsService.saveInferenceSettings(attachedCharId ? ENGINE : settings);
  const session = new ChatSession({ params: await newChat(), onRequest: (request) => void requests.push(request) });
  await session.open();
  await vi.waitFor(() => expect(requests).toEqual([{ kind: 'replace', screen: 'InferenceSettingsScreen' }]));
  await session.close();
  expect(alerts.mock.calls).toEqual([['Model error', expect.stringMatching(text)]]);
  await UserSettingsService.saveInferenceSettings(ENGINE);
});
