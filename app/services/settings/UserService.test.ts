/*
 * Checks what `UserService` deletes and, just as much, what it has to leave alone. The tests lay
 * out files, rows, store entries and notices, call a method and compare what is left. Near misses
 * lie beside the targets, such as a similar character id or an old file that a draft still uses.
 * The database and the folders are shared by the tests, so some of them tidy up at the end.
 */
import { utimes } from 'node:fs/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { device } from '../../../tests/support/testDevice.ts';
import {
  APP_DATA_PATH,
  CHAR_EXT_LOCAL_FILE_PATH_BASE,
  FORMER_CREATOR_PICTURES,
  LLAMACPP_LOG_PATH,
  LTM_PATH,
  PICKED_FILES,
  PROMPT_CACHE_LOCAL_FILE_PATH_BASE,
  SESSIONS_LOCAL_FILE_PATH_BASE,
  TASK_MGR_COMPLETED_PATH,
  TASK_MGR_PENDING_PATH,
  TEMPORARY,
} from '../../config/folders.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import { USER_CHARACTERS } from '../database/DBCharacterService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { UserService } from './UserService.ts';

const CHARACTERS = '/documents/user-characters';
const IMAGES = '/documents/user-chat-images';
const FOLDERS = [
  CHARACTERS,
  IMAGES,
  LLAMACPP_LOG_PATH,
  APP_DATA_PATH,
  LTM_PATH,
  TASK_MGR_PENDING_PATH,
  TASK_MGR_COMPLETED_PATH,
];
const CACHES = [PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE];

const database = await Database.getInstance();
/**
 * Four bytes a file, which the cache size further down counts on.
 */
const write = (...paths: string[]) => Promise.all(paths.map((path) => phone.files.writeText(path, 'four')));
const names = async (folder: string) => (await phone.files.list(folder)).map((file) => file.name);

beforeAll(async () => {
  for (const folder of [...FOLDERS, ...CACHES, CHAR_EXT_LOCAL_FILE_PATH_BASE, TEMPORARY])
    await phone.files.makeFolder(folder);
});

test('small preferences have their defaults and come back', async () => {
  // Defaults show only while nothing is stored, so they are read before the first write.
  expect(await UserService.getEnterKeyToSendMsg()).toBe(true);
  expect(await UserService.getDefaultCharIdSetting()).toBe('veyra');
  expect(await UserService.getMirostatTauSetting()).toBe(1.2);
  await UserService.setEnterKeyToSendMsg(false);
  await UserService.setFavouriteCharacterIds(['custom-1']);
  expect(await UserService.getEnterKeyToSendMsg()).toBe(false);
  expect(await UserService.getFavouriteCharacterIds()).toEqual(['custom-1']);
});

test('deleting a character takes what is its own', async () => {
  const character = {
    ...blankCharacter(),
    image: 'user-characters/face.png',
    // A restored backup may have such values.
    backgroundImage: 'user-characters',
    chatBackgroundImage: '../outside',
    chatAnimatedBackgroundImage: 'dance.riv',
  };
  // Id 0 stands for a new record, and the id it was given comes back.
  const id = await database.CHARACTERS.insertOrUpdateUserCharacterV2({ ...character, id: 0 });
  const characterId = `custom-${id}`;
  // The last name belongs to another character: with id 1, 'custom-12-joy.png' also begins with
  // 'custom-1', so a bare prefix match would take it. 'dance.riv' is named in the record without
  // its folder.
  await write(
    `${CHARACTERS}/face.png`,
    `${CHARACTERS}/dance.riv`,
    `${CHARACTERS}/${characterId}-joy.png`,
    `${CHARACTERS}/${characterId}2-joy.png`,
  );
  await write(`${LTM_PATH}/${characterId}_l0.vvdb`, `${LTM_PATH}/${characterId}2_l0.vvdb`);
  const chat = {
    name: '',
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    created: 1,
    metaData: null,
  };
  // Session 's' gets a group that names the character, while 'scene' gets messages only. Below,
  // the first must go and the second must stay.
  await database.insertOrUpdateChatHistoryGroup({ ...chat, sessionId: 's', characterId, roleplayId: null });
  for (const sessionId of ['s', 'scene']) {
    await database.insertChatHistory({ sessionId, timestamp: 1, message: 'Hi', characterId: 'user' });
    await database.insertChatHistory({ sessionId, timestamp: 2, message: 'Hello', characterId });
  }
  const due = (await database.insertUnreadMessage(Date.now() + 1e6, 'Hey', characterId, null))[0]?.insertId;
  // The notice id carries the row id of the unread message, which is how the two belong together.
  // It is due 1,000 seconds ahead, so it is still waiting when the character is deleted.
  const notice = { id: `proactive-message-${due}`, title: 'Hey', channelId: 'veyra-chats' };
  await phone.notices.schedule(notice, { at: Date.now() + 1e6 });
  const drafts = [`unsent_msg_${characterId}`, `unsent_img_${characterId}`, `unsent_msg_${characterId}2`];
  await phone.store.setMany(Object.fromEntries(drafts.map((key) => [key, 'x'])));

  await expect(UserService.deleteCharacter(id + 100)).rejects.toThrow(`Character ID ${id + 100} not found`);
  await UserService.deleteCharacter(id);

  // The neighbour's picture is still there, although one image field named the whole folder and
  // another led out of it.
  expect(await names(CHARACTERS)).toEqual([`${characterId}2-joy.png`]);
  expect(await names(LTM_PATH)).toEqual([`${characterId}2_l0.vvdb`]);
  expect(await database.findChatHistoryBySessionId('s')).toEqual([]);
  expect(await database.findChatHistoryBySessionId('scene')).toMatchObject([{ message: 'Hi' }, { message: 'Hello' }]);
  expect(Object.values(await phone.store.getMany(drafts))).toEqual([null, null, 'x']);
  expect(await phone.notices.scheduled()).toEqual([]);
  expect(await database.findUnreadMessagesByCharacterId(characterId)).toEqual([]);
  expect(await database.CHARACTERS.findUserCharacterById(id)).toBeNull();
});

test('when the page is closed while a character is deleted, no draft for it stays', async () => {
  const id = await database.CHARACTERS.insertOrUpdateUserCharacterV2({ ...blankCharacter(), id: 0 });
  const draft = `unsent_msg_custom-${id}`;
  await phone.store.set(draft, 'Half a thought');
  // No answer reaches the page any more.
  const read = phone.store.getMany.bind(phone.store);
  // A promise that never settles stands for a page that is gone. Removing the drafts therefore
  // can't depend on reading them first.
  const answers = vi
    .spyOn(phone.store, 'getMany')
    .mockImplementation((keys) => (keys.join().includes(`custom-${id}`) ? new Promise(() => {}) : read(keys)));
  // Not awaited, as it may never settle. The vanished record tells how far it got.
  void UserService.deleteCharacter(id);
  await vi.waitFor(async () => expect(await database.CHARACTERS.findUserCharacterById(id)).toBeNull());
  answers.mockRestore();
  // The record is gone by now, and the draft must not have outlived it.
  expect(await phone.store.get(draft)).toBeNull();
});

test('clearing the caches spares what is being worked on', async () => {
  const folders = ['before', 'draft', 'now'].map((name) => `${PICKED_FILES}/${name}`);
  for (const folder of folders) await phone.files.makeFolder(folder);
  await write(`${PICKED_FILES}/before/a.png`, `${PICKED_FILES}/draft/a.png`, `${PICKED_FILES}/now/a.png`);
  // `utimes` takes seconds, so the milliseconds are divided; 86,400 seconds are one day.
  const yesterday = Date.now() / 1000 - 86_400;
  // 'before' and 'draft' are aged, while 'now' stays fresh. Age alone would take both of them, but
  // the entry stored next keeps 'draft'.
  for (const path of folders.slice(0, 2)) {
    for (const aged of [`${path}/a.png`, path]) {
      await utimes(await device.context.appPaths.real(aged), yesterday, yesterday);
    }
  }
  await phone.store.set(
    'sent_file_veyra',
    JSON.stringify({ messageId: 1, file: { uri: `file://${folders[1]}/a.png` } }),
  );
  const shared = `${TEMPORARY}/Kip_1_history.json`;
  const card = `${TEMPORARY}/tavern_character_Kip.png`;
  await write(shared, card, `${TEMPORARY}/chat_history.txt`);
  for (const old of [shared, card]) await utimes(await device.context.appPaths.real(old), yesterday, yesterday);
  const portraits = ['saved.jpg', 'draft.jpg'].map((name) => `${FORMER_CREATOR_PICTURES}/${name}`);
  await phone.files.makeFolder(FORMER_CREATOR_PICTURES);
  await write(...portraits);
  for (const old of portraits) await utimes(await device.context.appPaths.real(old), yesterday, yesterday);
  // Keeps 'draft.jpg', which is as old as 'saved.jpg', because this entry still points to it.
  await phone.store.set('saved_cc_data', JSON.stringify({ imgUrl: portraits[1] }));
  await UserService.deleteOldPickedFiles();
  expect(await names(PICKED_FILES)).toEqual(['draft', 'now']);
  expect(await names(FORMER_CREATOR_PICTURES)).toEqual(['draft.jpg']);
  await phone.files.delete(FORMER_CREATOR_PICTURES);
  // The two aged exports are gone, while the fresh text stays until the chat history is cleared.
  expect(await names(TEMPORARY)).toEqual(['chat_history.txt']);
  await UserService.clearChatHistory();
  expect(await names(TEMPORARY)).toEqual([]);
  await UserService.clearCaches();
  expect([await names(`${PICKED_FILES}/draft`), await names(`${PICKED_FILES}/now`)]).toEqual([['a.png'], ['a.png']]);
  await phone.files.delete(PICKED_FILES);
});

test('a new engine set-up clears caches and tasks, not folders or memories', async () => {
  await write(...CACHES.map((folder) => `${folder}/x`), `${TASK_MGR_PENDING_PATH}/ltm_convo_kg_1.json`);
  // Two cache files of four bytes each make 8; the file of the pending task isn't counted.
  expect(await UserService.calculateCacheSize()).toBe(8);
  const memory = { sessionId: 's', minTimestamp: 1, maxTimestamp: 1, knowledgeGraphJSON: null, characterId: 'veyra' };
  // This one has neither a summary nor raw text and is expected to go. The next has raw text and
  // stays.
  await database.MEMORY.insertMemory({ ...memory, summary: '', rawText: null });
  await database.MEMORY.insertMemory({ ...memory, summary: null, rawText: 'kept' });
  await UserService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: 'm.gguf' });
  expect(await UserService.calculateCacheSize()).toBe(0);
  for (const folder of CACHES) expect(await names(folder)).toEqual([]);
  expect(await names(TASK_MGR_PENDING_PATH)).toEqual([]);
  expect(await database.MEMORY.getAllMemories()).toMatchObject([{ rawText: 'kept' }]);
});

test('clearing the chat history takes its pictures and the notices of its messages', async () => {
  await write(`${IMAGES}/a.png`, `${LLAMACPP_LOG_PATH}chat.log`);
  // Two notices wait, but only the first has the id of a chat message, so it alone must go.
  for (const id of ['proactive-message-7', 'veyra-horoscope-notif-id'])
    await phone.notices.schedule({ id, title: '', channelId: 'veyra-chats' }, { at: Date.now() + 1e6 });
  await UserService.clearChatHistory();
  expect(await database.getNumberOfChatHistoryMessages()).toBe(0);
  expect(await UserService.calculateConversationHistorySize()).toBe(0);
  expect(await names(LLAMACPP_LOG_PATH)).toEqual([]);
  const waiting = await phone.notices.scheduled();
  expect(waiting.map(({ notice }) => notice.id)).toEqual(['veyra-horoscope-notif-id']);
});

test('uninstalling a mini-app removes its data', async () => {
  await phone.files.makeFolder(`${APP_DATA_PATH}/upscaler`);
  await UserService.disableApp('ImageUpscalerAppScreen');
  // No folder is made for this one here, and disabling it must still resolve.
  await UserService.disableApp('PythonAppScreen');
  // The memory folder lies beside those of the mini-apps and must survive.
  expect(await names(APP_DATA_PATH)).toEqual(['long-term-memory']);
});

test('background work rests while anybody holds it', () => {
  const [first, second] = [TaskMgrService.pauseBackgroundTasks(), TaskMgrService.pauseBackgroundTasks()];
  first();
  // Each holder has its own release, and calling it twice counts once. Otherwise the two calls of
  // `first` would also end the hold of `second`.
  first();
  expect(TaskMgrService.backgroundTasksEnabled).toBe(false);
  second();
  expect(TaskMgrService.backgroundTasksEnabled).toBe(true);
});

/** A character with empty fields. */
function blankCharacter() {
  return USER_CHARACTERS.toRecord({});
}
