import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { OpenAiServer } from '../../../../tests/support/openAiServer.ts';
import { LLAMACPP_LOG_PATH, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import { CLOUD_PROMPT_SETTINGS } from '../../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { UserService } from '../../settings/UserService.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { makeStartFolders } from '../../startup/storageFolders.ts';
import type { Campaign } from './Campaign.ts';
import { CampaignChat } from './CampaignChat.ts';
import { DnDService } from './DnDService.ts';
import { SAMPLE_CAMPAIGNS } from './SAMPLE_CAMPAIGNS.ts';
import { type CampaignLogEntry, DM, findForeignWords, listParticipants, seenBy } from './seenBy.ts';

const FOLDER = '/documents/app-data/dnd';
const CAVE = {
  name: 'The Cave',
  first_message: 'You stand before a cave.',
  characters: [
    { name: 'Ann', description: 'brave' },
    { name: 'Bob', description: 'loud' },
  ],
};
const server = await OpenAiServer.start();
const alerts = vi.fn(async (_title: string, _message?: string) => 1);

const useCloud = (apiModel = 'test-model') =>
  UserSettingsService.saveInferenceSettings({
    ...DEFAULT_INFERENCE_SETTINGS,
    type: 'openai',
    modelPath: server.chatEndpoint,
    apiKey: 'key',
    apiModel,
    promptSettings: CLOUD_PROMPT_SETTINGS,
  });

async function useTinyModel(): Promise<void> {
  const modelPath = '/documents/models/tiny-chat.gguf';
  await phone.files.writeBytes(modelPath, await readFile('tests/fixtures/tiny-chat.gguf'));
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath });
}

beforeAll(async () => {
  await makeStartFolders();
  await phone.files.makeFolder(`${FOLDER}/cave`);
  await phone.files.writeText(`${FOLDER}/cave/campaign.json`, JSON.stringify(CAVE));
});
beforeEach(async () => {
  server.requests.length = 0;
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await phone.store.remove('campaign_game');
  await useCloud();
});
afterAll(() => server.close());

async function play(campaign: Campaign | undefined) {
  if (!campaign) throw new Error('There is no campaign');
  const onRequest = vi.fn();
  const game = new CampaignChat(campaign, { onRequest });
  const { getState } = game.store;
  const usersTurn = () => vi.waitFor(() => expect(getState().phase).toBe("user's turn"), { timeout: 30_000 });
  await game.open();
  await usersTurn();
  return {
    game,
    onRequest,
    state: getState,
    say: async (text: string) => {
      game.setInput(text);
      await game.sendMessage();
      await usersTurn();
    },
    log: () =>
      getState()
        .entries.map(({ characterId, message }) => `${characterId}: ${message}`)
        .reverse(),
  };
}

const newSample = () => ({ ...(SAMPLE_CAMPAIGNS[0] as Campaign) });
const loadCave = async () => (await DnDService.loadAllCampaigns()).find(({ name }) => name === CAVE.name);
const lastTurn = () => server.requests.at(-1)?.body.messages.at(-1).content;

test('campaigns are read from files, without the broken ones', async () => {
  const files = { broken: '{', empty: '{"name": "", "characters": [{}]}', list: '[]' };
  for (const [name, text] of Object.entries(files)) {
    await phone.files.makeFolder(`${FOLDER}/${name}`);
    await phone.files.writeText(`${FOLDER}/${name}/a.json`, text);
  }
  await phone.files.makeFolder(`${FOLDER}/nothing`);
  expect(await DnDService.loadAllCampaigns()).toMatchObject([
    { name: 'The Cave', firstMessage: 'You stand before a cave.', players: CAVE.characters },
    { name: 'Unnamed Campaign', description: '', firstMessage: '', players: [{ name: 'Unknown Character' }] },
  ]);
});

test('each participant sees the others’ lines as messages of the user', () => {
  const participants = listParticipants([...CAVE.characters]);
  const log: CampaignLogEntry[] = [
    { playerId: DM, message: ' F ' },
    { playerId: 0, message: 'x' },
    { playerId: DM, message: 'R' },
  ];
  expect(seenBy(1, log, participants)).toEqual({ history: [], unanswered: 'DM: F\nAnn: x\nDM: R' });
  log.push({ playerId: 1, message: 'Bob: Bobby runs' });
  const master = [
    { fromUser: false, message: ' F ' },
    { fromUser: true, message: 'Ann: x' },
    { fromUser: false, message: 'R' },
  ];
  expect(seenBy(DM, log, participants)).toEqual({ history: master, unanswered: 'Bob: Bobby runs' });
  log.push({ playerId: 1, message: 'Bobby runs' });
  expect(seenBy(DM, log, participants).unanswered).toBe('Bob: Bobby runs\nBob: Bobby runs');
});

test('two players and their game master play five rounds', async () => {
  const { say, log, game } = await play(await loadCave());
  for (let round = 1; round <= 5; round++) {
    server.willAnswer(
      `Master ${round}a`,
      `Bob: Player ${round}\nDM: he dreams`,
      `Master ${round}b, says the DM: go on`,
    );
    await say(`User ${round}`);
    expect(log().slice(-4)).toEqual([
      `0: User ${round}`,
      `-1: Master ${round}a`,
      `1: Bob: Player ${round}`,
      `-1: Master ${round}b, says the DM: go on`,
    ]);
  }
  expect(log()).toHaveLength(21);
  expect(lastTurn()).toBe('Bob: Player 5');
  expect(alerts).not.toHaveBeenCalled();
  await game.close();
});

test.each([
  ['Bob: I wait.\nAnn: I jump!', 13],
  ['I wait.\n\n**Ann**: I jump!', 8],
  ['<think>\nAnn: jumps</think>I see Ann: she jumps.\nDM: go', 48],
  ['<think>\nAnn: jumps', -1],
  ['[THINK]DM: hm[/THINK]I wait.\n*DM: go*', 29],
  ['I ask the DM: is he wearing a key?', -1],
  ['[THINK]DM: hm', -1],
  ['<|channel|>analysis<|message|>DM: hm', -1],
  ['I tell Ann: jump!', -1],
])('%j speaks for others from %i on', (text, place) => {
  expect(findForeignWords(text, ['DM', 'Ann'])).toBe(place);
});

test('a stopped reply stays; before its first word the question moves back into the field', async () => {
  const { say, log, state, game } = await play(await loadCave());
  const stop = async (text: string, words: string, typed = '') => {
    const { length } = server.requests;
    const saying = say(text);
    await vi.waitFor(() => expect([server.requests.length, state().streaming?.message]).toEqual([length + 1, words]));
    game.setInput(typed);
    await game.stopGenerating();
    await saying;
  };
  server.willAnswer({ pieces: ['Round ', 'and ', 'round '], pauseMs: 100 });
  await stop('I go in', 'Round ');
  expect(log().slice(1)).toEqual(['0: I go in', expect.stringMatching(/^-1: Round /)]);
  server.willAnswer({ pieces: ['Late'], pauseMs: 500 });
  await stop('I wait', '', 'No, I sing');
  expect([log().length, state().inputText]).toEqual([3, 'I wait\nNo, I sing']);
  server.willAnswer('At last', 'Bob sleeps', 'Night falls');
  await say('I run');
  expect(log().slice(3)).toEqual(['0: I run', '-1: At last', '1: Bob sleeps', '-1: Night falls']);
  expect(alerts).not.toHaveBeenCalled();
  await game.close();
});

test('a player whose reply speaks for others alone is passed over, and the game master answers again', async () => {
  const { say, log, game } = await play(await loadCave());
  server.willAnswer('It is dark', 'DM: A bat!');
  await say('I go in');
  server.willAnswer('A bat!', 'I duck', 'It flies on');
  await say('I listen');
  const [system, ...turns] = server.requests[2]?.body.messages ?? [];
  expect(JSON.stringify(system)).not.toContain('playing as Bob');
  expect(turns.at(-1)?.content).toBe('Ann: I listen');
  expect(log().slice(3)).toEqual(['0: I listen', '-1: A bat!', '1: I duck', '-1: It flies on']);
  await game.close();
});

test('leaving asks once the user has said something', async () => {
  const { say, game } = await play(newSample());
  const leave = vi.fn();
  expect(game.preventsLeaving(leave)).toBe(false);
  server.willAnswer('Cold water');
  await say('I dive');
  expect(game.preventsLeaving(leave)).toBe(true);
  await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce());
  expect(alerts.mock.lastCall?.[1]).toBe("This game isn't saved. Leave it?");
  await game.close();
});

test('a game whose screen was closed without a question goes on, but not after the user has left it', async () => {
  const campaign = newSample();
  const { say, game } = await play(campaign);
  server.willAnswer('Cold water', { pieces: ['A fish', ' bites'], pauseMs: 300 });
  await say('I dive');
  game.setInput('I swim');
  void game.sendMessage();
  await vi.waitFor(() => expect(game.store.getState().streaming?.message).toBe('A fish'));
  await game.close();

  const again = await play(campaign);
  expect(again.log().slice(1)).toEqual(['0: I dive', '-1: Cold water', '0: I swim', '-1: A fish']);
  server.willAnswer('It bites');
  await again.say('I catch it');
  expect(
    server.requests
      .at(-1)
      ?.body.messages.map(({ content }: { content: string }) => content)
      .slice(-5),
  ).toEqual(['Adventurer: I dive', 'Cold water', 'Adventurer: I swim', 'A fish', 'Adventurer: I catch it']);
  await new Promise<void>((leave) => again.game.preventsLeaving(leave));
  await again.game.close();
  const { log, game: last } = await play(campaign);
  expect(log()).toHaveLength(1);
  await last.close();
});

test('a game that a reload has cut off goes on, and what got no answer is back in the field', async () => {
  const { say, game } = await play(newSample());
  server.willAnswer('Cold water', { pieces: ['A fish'], pauseMs: 1500 });
  await say('I dive');
  game.setInput('I swim');
  void game.sendMessage();
  const stored = await vi.waitFor(async () => {
    const text = await phone.store.get('campaign_game');
    expect(text).toContain('I swim');
    return text;
  });
  await game.close();
  await phone.store.set('campaign_game', stored ?? '');

  const again = await play(newSample());
  expect([again.log().slice(1), again.state().inputText]).toEqual([['0: I dive', '-1: Cold water'], 'I swim']);
  await again.game.close();
});

test('a game whose model is missing stays below the choice of another one, and goes on with that', async () => {
  const { say, game } = await play(newSample());
  server.willAnswer('Cold water');
  await say('I dive');
  await game.close();
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: '/documents/gone.gguf' });
  const again = await play(newSample());
  await vi.waitFor(() =>
    expect(again.onRequest).toHaveBeenCalledWith({ kind: 'open', screen: 'InferenceSettingsScreen' }),
  );
  await useCloud();
  await again.game.comeBack();
  server.willAnswer('Deep water');
  await again.say('I dive deeper');
  expect(again.log().slice(1)).toEqual(['0: I dive', '-1: Cold water', '0: I dive deeper', '-1: Deep water']);
  await again.game.close();
});

test('"Clear History" ends a game that lies below the settings', async () => {
  const { say, game, onRequest } = await play(newSample());
  server.willAnswer('Cold water');
  await say('I dive');
  game.setInput('I swim');
  await UserService.clearChatHistory();
  expect(onRequest).toHaveBeenCalledWith({ kind: 'close' });
  await game.close();
  expect(await phone.store.get('campaign_game')).toBeNull();
});

test('after a failure the text is back in the field, and can be sent again', async () => {
  const { say, log, state, game } = await play(newSample());
  server.willAnswer({ status: 500, body: 'busy' });
  await say('I dive');
  expect(alerts).toHaveBeenCalledOnce();
  expect(state().inputText).toBe('I dive');
  expect(log()).toHaveLength(1);
  server.willAnswer('Cold water');
  await say('I dive');
  expect(log().slice(1)).toEqual(['0: I dive', '-1: Cold water']);
  expect(lastTurn()).toBe('Adventurer: I dive');
  await game.close();
});

test('the game goes on with the model that the user has chosen meanwhile', async () => {
  const { say, log, game } = await play(newSample());
  server.willAnswer('Cold water');
  await say('I dive');
  await useCloud('other-model');
  await game.comeBack();
  server.willAnswer('Deep water');
  await say('I dive deeper');
  expect(server.requests.map(({ body }) => body.model)).toEqual(['test-model', 'other-model']);
  expect(log().slice(1)).toEqual(['0: I dive', '-1: Cold water', '0: I dive deeper', '-1: Deep water']);
  await game.close();
});

test('a campaign without players says so', async () => {
  const { say, log, game } = await play({ ...newSample(), players: [] });
  expect(alerts.mock.calls[0]?.[1]).toBe('Player with id 0 not found');
  await say('Hello?');
  expect(log()).toHaveLength(1);
  await game.close();
});

test('"Stop" ends the turn while an engine that has ended loads again', async () => {
  await useTinyModel();
  const { say, log, state, game } = await play(newSample());
  vi.spyOn(phone.LlamaCpp, 'repl_send_msg').mockRejectedValueOnce(new Error('The language model has stopped.'));
  const { getInferenceSettings } = UserSettingsService;
  vi.spyOn(UserSettingsService, 'getInferenceSettings').mockImplementationOnce(async () => {
    await game.stopGenerating();
    return getInferenceSettings();
  });
  await say('I dive');
  expect([log().length, state().inputText]).toEqual([1, 'I dive']);
  await game.close();
});

test('a local model plays all participants', async () => {
  await useTinyModel();
  await UserSettingsService.saveSetting(UserSettingKey.TEMP_SETTING, 0);
  await UserSettingsService.saveSetting(UserSettingKey.DYN_TEMP_RANGE_SETTING, 0);
  const { say, log, game } = await play(await loadCave());
  await say('I light a torch');
  await say('I go in');
  const speakers = log().map((line) => line.split(':')[0]);
  expect(speakers).toEqual(['-1', '0', '-1', '1', '-1', '0', '-1', '1', '-1']);
  expect(alerts).not.toHaveBeenCalled();

  // What the engine has read of the game goes with it.
  const read = () => phone.files.list(SESSIONS_LOCAL_FILE_PATH_BASE);
  expect((await read()).map(({ name }) => name)).toEqual(expect.arrayContaining(['dnd-1', 'dnd1']));
  await new Promise<void>((leave) => game.preventsLeaving(leave));
  await game.close();
  await vi.waitFor(async () =>
    expect(await phone.files.readText(`${LLAMACPP_LOG_PATH}dnd-1.log`)).toMatch(/closed\s*$/),
  );
  expect(await read()).toEqual([]);
});
