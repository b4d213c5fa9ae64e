import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { tidyChatImages } from '../chat/session/tidyChatImages.ts';
import { Database } from '../database/Database.ts';
import { deleteUnusedPortraits } from '../engines/personas.ts';
import { unfinishedClusterKey } from '../memory/unfinishedCluster.ts';
import { UserService } from '../settings/UserService.ts';
import { ENABLED_APPS_SETTING, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { PENDING_RESTORE } from './backupFolders.ts';
import { closeBeforeRestore } from './closeBeforeRestore.ts';
import { finishInterruptedRestore } from './finishInterruptedRestore.ts';
import { finishRestore } from './finishRestore.ts';
import { restoreBackup } from './restoreBackup.ts';
import { keysOfUnfinishedWork } from './unfinishedWork.ts';

const ARCHIVE = '/caches/archive';
const PICKED = '/caches/picked.veyradata';
const FILES = {
  'users/me.png': 'my face',
  'user-characters/custom-1-joy.png': 'joy',
  'user-chat-images/deep/a.png': 'harbour',
  'user-roleplay-scenes/ship.png': 'ship',
  'app-data/agents/mine.json': '{}',
  'app-data/long-term-memory/custom-1_l0.vvdb': 'vectors',
  'app-data/references/Notes #1 50%?.txt': 'notes',
  'app-data/references/4.vvdb': 'vectors',
  'app-data/wallpaper/sea.jpg': 'sea',
  'app-data/live2d/mao/mao.model3.json': '{}',
};
const KEPT_BY_SCREENS = [
  'character-order-settings',
  'user-zodiac-sign',
  'unsent_msg_veyra',
  'unsent_img_veyra',
  'unsent_msg_davuz',
  'unsent_img_davuz',
  'unsaved_character_0',
  'saved_cc_data',
  'chess-game',
  'campaign_game',
];
/** Of a character that is being created. */
const PORTRAIT = '/caches/picked/3f/zoe.png';
const CREATED = JSON.stringify({ charName: 'Zoë', imgUrl: PORTRAIT });
/** Picked, but not part of anything unfinished. */
const VIDEO = '/caches/picked/4a/long.mp4';
/** The persona in the engine's settings. */
const CAPTAIN = { name: 'Captain', desc: 'Commands', profileImg: null };
/** Downloaded, so not part of a backup. */
const DOWNLOADED = 'app-data/agents/model_quantized.onnx';

const database = await Database.getInstance();
const { saveSetting, getSetting } = UserSettingsService;
const quiet = () => {};

async function write(files: Record<string, string>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    const whole = `/documents/${path}`;
    await phone.files.makeFolder(whole.slice(0, whole.lastIndexOf('/')));
    await phone.files.writeText(whole, text);
  }
}

async function tree(folder: string): Promise<Record<string, string>> {
  const found: Record<string, string> = {};
  for (const { path, isFolder } of await phone.files.list(folder)) {
    if (isFolder) Object.assign(found, await tree(path));
    else found[path.slice('/documents/'.length)] = await phone.files.readText(path);
  }
  return found;
}

const say = (message: string) =>
  database.insertChatHistory({ sessionId: '@ch_1', timestamp: 1, message, characterId: 'user' });
const openChat = (sessionId: string) =>
  database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name: '',
    characterId: 'veyra',
    created: 1,
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    roleplayId: null,
    metaData: null,
  });
/** Its file and vectors are in the references folder. */
const addDocument = (id: number, relativePath: string) =>
  phone.database.execute('INSERT INTO ReferenceDocuments VALUES (?, ?, ?)', [id, relativePath, relativePath]);
const messages = async () => (await database.findChatHistoryBySessionId('@ch_1')).map(({ message }) => message);

beforeEach(async () => {
  vi.restoreAllMocks();
  vi.spyOn(console, 'log').mockImplementation(quiet);
  vi.spyOn(console, 'warn').mockImplementation(quiet);
  for (const { path } of await phone.files.list('/documents')) await phone.files.delete(path);
  for (const { path } of await phone.files.list('/temporary')) await phone.files.delete(path);
  await makeStartFolders();
  await database.deleteAllChatHistories();
  await database.REFERENCES.deleteAllReferences();
  await addDocument(4, 'Notes #1 50%?.txt');
});

/** Fills the app with data and makes a backup. */
async function backUp(): Promise<void> {
  await write({ ...FILES, [DOWNLOADED]: 'model' });
  for (const path of [PORTRAIT, VIDEO]) {
    await phone.files.makeFolder(path.slice(0, path.lastIndexOf('/')));
    await phone.files.writeText(path, 'zoe');
  }
  await say('Hello');
  await database.deleteAllUnreadMessages();
  await database.insertUnreadMessage(Date.now() + 1e6, 'Are you there?', 'veyra', null);
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai' as const, apiKey: 'sk-1', title: 'Mine' };
  await UserSettingsService.saveInferenceSettings(engine);
  await UserSettingsService.saveDefaultPersona({ name: 'Tom', desc: 'Sails', profileImg: 'users/me.png' });
  await UserSettingsService.saveInferenceSettings({ ...engine, persona: CAPTAIN });
  await saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, [engine]);
  await saveSetting(UserSettingKey.TEMP_SETTING, 0.7);
  await saveSetting(UserSettingKey.GPU_DEVICE, 'vulkan');
  await UserSettingsService.saveEnabledApps(['InferenceSettingsScreen', 'DreamAppScreen']);
  await UserService.setDefaultCharIdSetting('custom-1');
  await phone.store.setMany({
    'character-order-settings': '[1]',
    'user-zodiac-sign': 'Leo',
    unsent_msg_veyra: 'Half a thought',
    unsent_img_veyra: 'file:///documents/user-chat-images/a.png',
    unsent_img_davuz: 'file:///documents/users/me.png',
    unsaved_character_0: '{"name":"Zoë","image":{"uri":"file:///documents/models/a.gguf"},"greetings":[]}',
    saved_cc_data: CREATED,
    'chess-game': 'my game',
    campaign_game: 'my adventure',
  });
  await UserService.backupData('backup_1.veyradata', quiet);
  await phone.files.copy('/temporary/backup_1.veyradata', ARCHIVE);
}

/** Replaces everything by other data, as on another machine. */
async function becomeAnother(): Promise<void> {
  await phone.files.delete('/caches/picked');
  await phone.files.makeFolder('/caches/picked');
  await phone.files.copy(ARCHIVE, PICKED);
  for (const folder of ['users', 'user-characters', 'user-chat-images', 'user-roleplay-scenes', 'app-data'])
    await phone.files.delete(`/documents/${folder}`);
  await makeStartFolders();
  await write({ 'users/other.png': 'x', 'app-data/references/9.vvdb': 'x', 'app-data/agents/other.json': 'x' });
  await write({ 'app-data/references/Diary.txt': 'Nobody may read this' });
  await database.REFERENCES.deleteAllReferences();
  await addDocument(9, 'Diary.txt');
  await database.deleteAllChatHistories();
  await say('Other');
  await phone.files.writeText(`${SESSIONS_LOCAL_FILE_PATH_BASE}/@ch_2`, 'Another chat, as its engine has read it');
  await openChat('@ch_gone');
  await phone.store.set('unsent_msg_@ch_gone', 'To nobody');
  await phone.store.remove('character-order-settings');
  await phone.store.setMany({ unsent_msg_veyra: 'Other', unsent_msg_davuz: 'For somebody else' });
  await phone.store.setMany({ 'chess-game': 'other', campaign_game: 'other' });
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await UserSettingsService.saveDefaultPersona({ name: 'Ann', desc: '', profileImg: null });
  await saveSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS, []);
  await saveSetting(UserSettingKey.TEMP_SETTING, 1);
  await saveSetting(UserSettingKey.FAVOURITE_CHARACTERS_SETTING, ['custom-1']);
  await saveSetting(UserSettingKey.GPU_DEVICE, null);
  await UserSettingsService.saveEnabledApps(['InferenceSettingsScreen']);
  await UserService.setDefaultCharIdSetting('veyra');
}

const restored = { ...FILES, 'app-data/agents/other.json': 'x' };

async function expectTheFirst(): Promise<void> {
  expect(await tree('/documents')).toEqual(restored);
  expect(await messages()).toEqual(['Hello']);
  expect(await phone.files.list(SESSIONS_LOCAL_FILE_PATH_BASE)).toEqual([]);
  const engine = { apiKey: 'sk-1', title: 'Mine', persona: CAPTAIN };
  expect(await UserSettingsService.getInferenceSettings()).toMatchObject([engine]);
  const profile = { name: 'Tom', desc: 'Sails', profileImg: 'users/me.png' };
  expect(await UserSettingsService.getDefaultPersona()).toEqual(profile);
  expect(await getSetting(UserSettingKey.SAVED_INFERENCE_SETTINGS)).toHaveLength(1);
  expect(await getSetting(UserSettingKey.TEMP_SETTING)).toBe(0.7);
  expect(await getSetting(UserSettingKey.FAVOURITE_CHARACTERS_SETTING)).toEqual([]);
  expect(await UserService.getDefaultCharIdSetting()).toBe('custom-1');
  expect(await phone.store.getMany(KEPT_BY_SCREENS)).toEqual({
    'character-order-settings': '[1]',
    'user-zodiac-sign': 'Leo',
    unsent_msg_veyra: 'Half a thought',
    unsent_img_veyra: 'file:///documents/user-chat-images/a.png',
    unsent_msg_davuz: null,
    unsent_img_davuz: null,
    unsaved_character_0: '{"name":"Zoë","greetings":[]}',
    saved_cc_data: CREATED,
    'chess-game': 'my game',
    campaign_game: 'my adventure',
  });
  expect(await phone.store.get('unsent_msg_@ch_gone')).toBeNull();
  expect(await phone.files.readText(PORTRAIT)).toBe('zoe');
  expect(await phone.files.exists(VIDEO)).toBe(false);
  // These depend on the machine.
  expect(await getSetting(UserSettingKey.GPU_DEVICE)).toBeNull();
  expect(await getSetting(ENABLED_APPS_SETTING)).toEqual(['InferenceSettingsScreen']);
}

test('a backup puts one installation in the place of another', async () => {
  await backUp();
  await becomeAnother();
  const close = vi.fn(async () => {});
  const stop = closeBeforeRestore(close);
  await restoreBackup(PICKED, quiet, quiet);
  stop();
  await expectTheFirst();
  expect(close).toHaveBeenCalledOnce();
  expect((await phone.notices.scheduled()).map(({ notice }) => notice.title)).toEqual(['Veyra']);
  // The archive stays until it is shared.
  expect((await phone.files.list('/temporary')).map(({ name }) => name)).toEqual(['backup_1.veyradata']);
  expect(await phone.files.exists(PICKED)).toBe(false);
  expect(await finishInterruptedRestore()).toBe(false);
});

test('a life without memories takes over none of the other, and has no more mini-apps than before', async () => {
  await UserService.backupData('backup_1.veyradata', quiet);
  await phone.files.move('/temporary/backup_1.veyradata', PICKED);
  await write({ 'app-data/long-term-memory/custom-1_l0.vvdb': 'x', 'app-data/long-term-memory/model.onnx': 'x' });
  await restoreBackup(PICKED, quiet, quiet);
  expect(await tree('/documents')).toEqual({ 'app-data/long-term-memory/model.onnx': 'x' });
  expect(await phone.files.exists('/documents/app-data/references')).toBe(false);
});

test('no backup is made of a life that is being replaced', async () => {
  await backUp();
  await becomeAnother();
  const restoring = restoreBackup(PICKED, quiet, quiet);
  await expect(UserService.backupData('backup_2.veyradata', quiet)).rejects.toThrow('still being made or restored');
  await restoring;
  await expectTheFirst();
});

test('the user hears that the archive holds keys but no alarms before it leaves the app', async () => {
  const show = vi.spyOn(phone.alerts, 'show');
  const alarm = { title: 'Dentist', channelId: 'veyra-events', category: 'alarm' } as const;
  const id = await phone.notices.schedule(alarm, { at: Date.now() + 1e6 });
  await backUp();
  await phone.notices.cancel(id);
  expect(show).toHaveBeenCalledExactlyOnceWith(
    'Your file is ready',
    expect.stringMatching(/keys of your engines and agents[\s\S]*alarms/),
    expect.anything(),
  );
  expect((await phone.files.list('/temporary')).map(({ name }) => name)).toEqual(['backup_1.veyradata']);
  // A shared archive may have been left behind.
  await finishInterruptedRestore();
  await vi.waitFor(async () => expect(await phone.files.list('/temporary')).toEqual([]));
});

test('a restore that breaks off anywhere changes nothing, or is finished by the next start', async () => {
  await backUp();
  const move = phone.files.move.bind(phone.files);
  const seen = new Set<boolean>();
  for (let allowed = 0, isDone = false; !isDone; allowed++) {
    await becomeAnother();
    let left = allowed;
    const moves = vi.spyOn(phone.files, 'move').mockImplementation(async (from, to) => {
      if (left-- <= 0) throw new Error('Cut off');
      await move(from, to);
    });
    isDone = await restoreBackup(PICKED, quiet, quiet).then(
      () => true,
      () => false,
    );
    moves.mockRestore();
    const isFinished = await finishInterruptedRestore();
    if (isDone || isFinished) await expectTheFirst();
    else expect(await messages()).toEqual(['Other']);
    await vi.waitFor(async () => expect(await phone.files.exists(PENDING_RESTORE)).toBe(false));
    seen.add(isFinished);
  }
  expect(seen.size).toBe(2);
});

test('a disk that fills up meanwhile keeps nobody out, and a start with room finishes the restore', async () => {
  await backUp();
  await becomeAnother();
  const full = vi.spyOn(phone.store, 'setMany').mockRejectedValue(new Error('No space left'));
  await expect(restoreBackup(PICKED, quiet, quiet)).rejects.toThrow('No space left');
  expect(await finishInterruptedRestore()).toBe(false);
  full.mockRestore();
  expect(await finishInterruptedRestore()).toBe(true);
  await expectTheFirst();
});

test('until a restore has room for its settings, nobody deletes the pictures that only these name', async () => {
  await backUp();
  const picture = '/documents/user-chat-images/a.png';
  await phone.files.writeText(picture, 'harbour');
  await UserService.backupData('backup_2.veyradata', quiet);
  await becomeAnother();
  const full = vi.spyOn(phone.store, 'setMany').mockRejectedValue(new Error('No space left'));
  await expect(restoreBackup('/temporary/backup_2.veyradata', quiet, quiet)).rejects.toThrow('No space left');
  // Two days later, at another start.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 24 * 3_600_000);
  vi.spyOn(performance, 'timeOrigin', 'get').mockReturnValue(Date.now());
  expect(await finishInterruptedRestore()).toBe(false);
  await Promise.all([deleteUnusedPortraits(), tidyChatImages(), UserService.deleteOldPickedFiles()]);
  await UserService.clearCaches();
  full.mockRestore();
  expect(await finishInterruptedRestore()).toBe(true);
  for (const file of ['/documents/users/me.png', picture, PORTRAIT])
    expect(await phone.files.exists(file), file).toBe(true);
});

test.each([
  ['is no archive', () => phone.files.writeText('/caches/bad.zip', 'no archive')],
  [
    'holds no database',
    async () => {
      await phone.files.makeFolder('/temporary/other');
      await phone.files.writeText('/temporary/other/notes.txt', 'x');
      await phone.zip.zip('/temporary/other', '/caches/bad.zip');
    },
  ],
  [
    'has a file in the place of a folder',
    async () => {
      await phone.files.makeFolder('/temporary/other');
      await phone.files.writeText('/temporary/other/database.json', '{"ChatHistory": []}');
      await phone.files.writeText('/temporary/other/references', 'x');
      await phone.zip.zip('/temporary/other', '/caches/bad.zip');
    },
  ],
  [
    'has damaged settings',
    async () => {
      await phone.files.makeFolder('/temporary/other');
      await phone.files.writeText('/temporary/other/database.json', '{"ChatHistory": []}');
      await phone.files.writeText('/temporary/other/personas.json', '[{');
      await phone.zip.zip('/temporary/other', '/caches/bad.zip');
    },
  ],
])('a file that %s changes nothing', async (_, make) => {
  await make();
  await write(FILES);
  await say('Mine');
  await expect(restoreBackup('/caches/bad.zip', quiet, quiet)).rejects.toThrow();
  expect(await messages()).toEqual(['Mine']);
  expect(await tree('/documents')).toEqual(FILES);
  expect(await phone.files.exists('/caches/bad.zip')).toBe(false);
});

test('an archive without these folders and settings leaves them as they are', async () => {
  await saveSetting(UserSettingKey.TEMP_SETTING, 0.3);
  await write(FILES);
  await phone.files.makeFolder(PENDING_RESTORE);
  await finishRestore(quiet);
  expect(await tree('/documents')).toEqual(FILES);
  expect(await getSetting(UserSettingKey.TEMP_SETTING)).toBe(0.3);
});

test('finding unfinished work asks the database as often for many characters as for one', async () => {
  const execute = vi.spyOn(phone.database, 'execute');
  const find = async () => {
    execute.mockClear();
    const keys = await keysOfUnfinishedWork();
    return { keys, questions: execute.mock.calls.length };
  };
  const before = await find();
  const add = 'INSERT INTO UserCharacterV2 (TavernCharacterCard) VALUES (?)';
  await phone.database.batch(Array.from({ length: 30 }, () => ({ sql: add, values: ['{}'] })));
  await phone.database.execute(
    "INSERT INTO Memories (Id, SessionId, MinTimestamp, MaxTimestamp, CharacterId) VALUES (7, 's', 1, 2, 'kip')",
  );
  const after = await find();
  expect(after.questions).toBe(before.questions);
  expect(after.keys).toEqual(expect.arrayContaining([unfinishedClusterKey('kip'), unfinishedClusterKey('kip', 7)]));
});
