import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import type { CloudModel } from '../../models/cloudModels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { CloudAccount } from './CloudAccount.ts';
import { CloudModelList, foundModels, orderCloudModels, recommendedModel } from './CloudModelList.ts';

const model = (id: string, completion: number, messageCount: number, prompt = 0): CloudModel => ({
  id,
  name: `${id} (free)(free)`,
  description: '',
  pricing: { prompt, completion },
  messageCount,
});

test('popular models stand first, cheaper ones among equals, and dear or withdrawn ones not at all', () => {
  const offered = [
    model('few', 0, 3),
    model('dearer', 2e-6, 500),
    model('openai/gpt-4', 1e-6, 500),
    model('dear', 1, 900),
    model('withdrawn', 0, 900, -1),
  ];
  const ordered = orderCloudModels(offered);
  expect(ordered.map(({ id }) => id)).toEqual(['openai/gpt-4', 'dearer', 'few']);
  expect(ordered[0]).toMatchObject({ name: 'openai/gpt-4 (free)', imageUrl: 'engines/openai.webp' });
  expect(foundModels({ models: ordered, search: 'GPT' })).toHaveLength(1);
});

test('a list that can’t be had says why', async () => {
  const answer = { ok: false, status: 500, statusText: '', headers: {}, body: '' };
  vi.spyOn(phone.http, 'request').mockResolvedValueOnce(answer as never);
  const list = new CloudModelList();
  await list.load();
  expect(list.state.getState()).toMatchObject({ error: 'Failed to fetch available models', isBusy: true });
});

test('who is signed in is shown while the sign-in service is out of reach, and no longer when the session has ended', async () => {
  const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  const user = { name: 'Ada', email: 'ada@example.org', picture: '' };
  vi.spyOn(phone.signIn, 'currentUser').mockResolvedValue(user);
  const hasSession = vi.spyOn(phone.signIn, 'hasValidCredentials').mockResolvedValue(true);
  const getCredentials = vi.spyOn(phone.signIn, 'getCredentials').mockRejectedValueOnce(new Error('No answer.'));
  const account = new CloudAccount();
  await account.init();
  expect(account.state.getState()).toMatchObject({ isReady: true, user, usage: null });

  getCredentials.mockImplementationOnce(async () => {
    hasSession.mockResolvedValue(false);
    return null;
  });
  await account.init();
  expect(account.state.getState()).toMatchObject({ isReady: true, user: null });
  expect(alerts.mock.calls.map(([, message]) => message)).toEqual([
    'No answer.',
    expect.stringContaining('requires you to login first'),
  ]);
  vi.restoreAllMocks();
});

test('a chosen model answers from now on; one that can’t be stored is taken back', async () => {
  const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  const own = {
    ...DEFAULT_INFERENCE_SETTINGS,
    type: 'openai',
    title: 'My server',
    modelPath: 'http://server/v1',
  } as const;
  await UserSettingsService.saveInferenceSettings(own);
  const account = new CloudAccount();
  await account.init();
  await account.selectModel(recommendedModel(0));
  const [stored] = await UserSettingsService.getInferenceSettings();
  const name = 'Veyra Cloud Recommended';
  const chosen = { type: 'veyra-cloud', modelPath: 'veyra/veyra-cloud', apiModel: name, title: name };
  expect(stored).toMatchObject(chosen);

  vi.spyOn(phone.store, 'set').mockRejectedValueOnce(new Error('No space left'));
  await account.selectModel(model('other', 0, 0));
  expect(account.state.getState().settings).toMatchObject(chosen);
  expect(alerts).toHaveBeenCalledWith('Error', 'No space left');
});
