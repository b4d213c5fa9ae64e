/*
 * Checks what two settings, one hiding the preset characters and one hiding adult characters, do
 * to chats, scenes, dreams, notices and quick prompts. The tests run the real services against one
 * shared database; a step before each test empties the characters, chats and unread messages and
 * stores a new adult character, whose id is kept in `vera`. Each test stores data, changes a
 * setting and reads the results again. Several tests then switch the setting back, to show that
 * the data was left out and not deleted.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { Database } from '../database/Database.ts';
import { DreamService } from '../dreams/DreamService.ts';
import { DreamSettings } from '../dreams/DreamSettings.ts';
import { ChatHistory } from '../history/ChatHistory.ts';
import { openStoredChat } from '../history/openChat.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { QuickPrompts } from '../quickprompts/QuickPrompts.ts';
import { openSceneChat } from '../roleplay/openSceneChat.ts';
import { SceneEditor } from '../roleplay/SceneEditor.ts';
import { SceneList } from '../roleplay/SceneList.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { handleNotification } from '../startup/handleNotification.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { home, refreshHome } from '../welcome/home.ts';
import { characterOf } from '../welcome/quickActionChat.ts';
import { getAllCharacters, readLibrary } from './getAllCharacters.ts';
import { CharacterList } from './list/CharacterList.ts';
import { DEFAULT_CHARACTER_OPTIONS, saveCharacter } from './savedCharacters.ts';

const { HIDE_PRESET_CHARACTERS, SHOW_NSFW, PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING } = UserSettingKey;
const set = UserSettingsService.saveSetting;
const database = await Database.getInstance();
/**
 * Id of the adult character. It is set anew before each test, because the table of user characters
 * is emptied there.
 */
let vera = '';

/**
 * Stores a character and returns its id in the form that the rest of the app uses: the row number
 * with "custom-" in front.
 */
const add = async (name: string, tags: string[]) => {
  const texts = { name, description: `${name} lives at the sea.`, personality: 'Calm', scenario: '', creator: '' };
  const nothing = { image: null, backgroundImage: null, chatBackgroundImage: null, voice: null, enableToolkit: false };
  return `custom-${await saveCharacter({ ...DEFAULT_CHARACTER_OPTIONS, ...texts, ...nothing, greetings: [], tags })}`;
};

/**
 * Stores a chat with a single message. The session id is made from `name`, so two chats in one
 * test need different names.
 */
async function chatWith(characterId: string, name: string, hours = 1, roleplayId: number | null = null): Promise<void> {
  const sessionId = `chat with ${name}`;
  const nothing = {
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    roleplayId,
    metaData: null,
  };
  await database.insertOrUpdateChatHistoryGroup({ sessionId, name, characterId, created: 0, ...nothing });
  // An hour has 3,600,000 ms, so `hours = 50` puts the message a little more than two days back.
  const timestamp = Date.now() - hours * 3_600_000;
  await database.insertChatHistory({ sessionId, timestamp, message: 'Hello', characterId });
}

await makeStartFolders();
// Alerts are answered with button 0 at once, so no test waits for a dialog.
vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
// Scenes are not deleted here. A scene that one test stores is still there in the tests after it.
beforeEach(async () => {
  await phone.database.batch([{ sql: 'DELETE FROM UserCharacterV2' }]);
  await database.deleteAllChatHistoryGroups();
  await database.deleteAllChatHistories();
  await database.deleteAllUnreadMessages();
  await set(HIDE_PRESET_CHARACTERS, false);
  await set(SHOW_NSFW, true);
  // The tag "#NSFW" is what makes her an adult character. "Tango" is there to see whether a hidden
  // character's other tags vanish from the list of tags.
  vera = await add('Vera', ['#NSFW', 'Tango']);
});

test('chats and scenes with hidden preset characters still open, and their data is kept', async () => {
  await chatWith('veyra', 'Veyra');
  await set(HIDE_PRESET_CHARACTERS, true);
  // The presets are not of the type "user", so just Vera is left to choose from.
  expect((await getAllCharacters()).map(({ id }) => id)).toEqual([vera]);

  const history = new ChatHistory();
  await history.reInit();
  const { entries, characters, recentCharacters } = history.store.getState();
  // The history names its entries with the visible characters, not the offered ones. Hiding the
  // presets therefore keeps the name and picture of an old chat.
  expect(entries.map(({ displayName, image }) => [displayName, image])).toEqual([['Veyra', 'characters/veyra.png']]);
  expect((await openStoredChat(entries[0] as never, characters)).character.id).toBe('veyra');
  // The recent characters are a list to choose from, so Veyra is missing here although the only
  // chat is with her.
  expect(recentCharacters.map(({ id }) => id)).toEqual([vera]);

  const scene = {
    name: 'Pier',
    description: 'Two friends wait for a ship.',
    participants: 'max,kip',
    basicMode: false,
  };
  const none = { image: null, backgroundImage: null, chatBackgroundImage: null, interactivity: null };
  // The participants are ids joined by commas, and both belong to hidden presets.
  await database.insertRoleplayScene({ ...scene, ...none, attachedLorebookIds: null }, []);
  const [stored] = await database.getAllRoleplayScenes();
  if (!stored) throw new Error('There is no scene');
  const editor = new SceneEditor({ inputScene: stored, onEnd: () => {} });
  await editor.open();
  // The editor offers just Vera, but it has to keep participants that it doesn't offer. Saving an
  // unchanged scene must leave "max,kip" as it was.
  expect(editor.state.getState().library.map(({ id }) => id)).toEqual([vera]);
  await editor.saveScene();
  await editor.close();
  expect((await database.findRoleplaySceneById(stored.id))?.participants).toBe('max,kip');
  const list = new SceneList();
  await list.load();
  expect((await openSceneChat(stored, list.state.getState().characters)).participants).toHaveLength(2);

  // "james" is kept though hidden, while "gone" belongs to nobody. Loading the dream settings is
  // expected to drop the second from the stored setting and keep the first.
  await set(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, ['james', 'gone']);
  const dreams = new DreamSettings();
  await dreams.load();
  expect(dreams.state.getState().characters.map(({ id }) => id)).toEqual([vera]);
  expect(await UserSettingsService.getSetting(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING)).toEqual(['james']);
  // James is still on the stored list of allowed characters, but while he is hidden no task may be
  // planned for him.
  await DreamService.scheduleDreams(false);
  expect(await TaskMgrService.getPendingTasks()).toEqual([]);
});

test('scenes with adult characters and their chats are left out while adult content is off', async () => {
  const none = { image: null, backgroundImage: null, chatBackgroundImage: null, interactivity: null };
  const scene = { ...none, description: '', basicMode: false, attachedLorebookIds: null };
  // Ball has an adult participant. Quay has an id that belongs to nobody, which must not count as
  // a hidden character.
  for (const [name, participants] of [
    ['Ball', `${vera},kip`],
    ['Quay', 'max,kip,gone'],
  ] as const) {
    await database.insertRoleplayScene({ ...scene, name, participants }, []);
    // The id is looked up by name, because the chat has to refer to the stored scene.
    const roleplayId = (await database.getAllRoleplayScenes()).find((stored) => stored.name === name)?.id ?? 0;
    // Both chats are with KIP, who is not an adult character, so the scene alone decides whether a
    // chat is hidden.
    await chatWith('kip', name, 1, roleplayId);
  }
  // Builds a new history and scene list on each call, so that the result shows the settings of
  // that moment.
  const shown = async () => {
    const [history, list] = [new ChatHistory(), new SceneList()];
    await Promise.all([history.reInit(), list.load()]);
    const chats = history.store.getState().entries.map(({ sessionId }) => sessionId);
    // Sorted, because the order doesn't matter here. "Pier" is left over from the test above.
    return [
      chats.sort(),
      list.state
        .getState()
        .scenes.map(({ name }) => name)
        .filter((name) => name !== 'Pier')
        .sort(),
    ];
  };
  const all = [
    ['chat with Ball', 'chat with Quay'],
    ['Ball', 'Quay'],
  ];
  expect(await shown()).toEqual(all);
  await set(SHOW_NSFW, false);
  expect(await shown()).toEqual([['chat with Quay'], ['Quay']]);
  await set(SHOW_NSFW, true);
  // Both scenes and chats are back, so hiding them deleted nothing.
  expect(await shown()).toEqual(all);
});

test("adult characters are hidden and don't write while adult content is off, and their data is kept", async () => {
  // KIP's chat is the oldest of twelve. The history is expected to start with 11 entries, and
  // KIP's must be found once Vera's eleven newer ones are hidden.
  await chatWith('kip', 'KIP', 50);
  for (let i = 0; i < 11; i++) await chatWith(vera, `Vera ${i}`);
  const at = Date.now() + 3_600_000;
  // One message is due in an hour, the other was due a millisecond ago. Just the first may be in
  // the queue of notices.
  await database.insertUnreadMessage(at, 'Dance?', vera, null);
  await database.insertUnreadMessage(Date.now() - 1, 'Now?', vera, null);
  await set(PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING, [vera]);
  await NotificationService.renewMessageNotices();
  expect(await DreamService.getQueuedDreams()).toMatchObject([{ at, notice: { title: 'Vera', body: 'Dance?' } }]);

  const history = new ChatHistory();
  const list = new CharacterList();
  // Both lists listen from here on, so the changes of the setting below have to reach them without
  // another call.
  const stop = [history.begin(), list.begin()];
  const names = () => history.store.getState().entries.map(({ displayName }) => displayName);
  const shown = () => list.state.getState();
  // Both lists load in the background, so the test waits until chats and tags have arrived.
  await vi.waitFor(() => expect([names().length, shown().uniqueTags.includes('tango')]).toEqual([11, true]));

  await set(SHOW_NSFW, false);
  await vi.waitFor(() => expect([names(), shown().uniqueTags.includes('tango')]).toEqual([['KIP'], false]));
  expect(shown()).toMatchObject({ hidesNsfw: true });
  expect(history.store.getState().recentCharacters.map(({ id }) => id)).not.toContain(vera);
  expect((await getAllCharacters()).map(({ id }) => id)).not.toContain(vera);
  await NotificationService.renewMessageNotices();
  await DreamService.scheduleDreams(false);
  // Vera is still an allowed character for proactive chat, but neither her waiting message nor a
  // new task may remain.
  expect([await DreamService.getQueuedDreams(), await TaskMgrService.getPendingTasks()]).toEqual([[], []]);

  await set(SHOW_NSFW, true);
  await NotificationService.renewMessageNotices();
  // The notice returns with the same time, so the message itself had stayed in the database.
  expect(await DreamService.getQueuedDreams()).toMatchObject([{ at, notice: { title: 'Vera' } }]);
  await vi.waitFor(() => expect(names()).toContain('Vera 3'));
  // Without this, both lists would go on reacting to the settings that later tests change.
  for (const end of stop) end();
});

test("a hidden character's message is no longer on show, and its notice opens nothing", async () => {
  // The default is evaluated only if nobody was found, and then it fails the test.
  const [character = expect.fail()] = (await readLibrary()).everybody.filter(({ id }) => id === vera);
  // The time has already passed, so the notice is shown at once instead of being queued.
  await NotificationService.scheduleProactiveMessage(character, 'Are you there?', null, Date.now() - 1);
  const notice = await vi.waitFor(async () => (await phone.control.shownNotices())[0] ?? expect.fail());
  // Renewing must leave the notice on show as long as its character is visible.
  await NotificationService.renewMessageNotices();
  expect(await phone.control.shownNotices()).toMatchObject([{ title: 'Vera', body: 'Are you there?' }]);
  await set(SHOW_NSFW, false);
  await NotificationService.renewMessageNotices();
  expect(await phone.control.shownNotices()).toEqual([]);
  // It may have been pressed before.
  expect(await handleNotification(notice)).toBeUndefined();
  // The same notice opens the chat again, so it was the setting that blocked it before.
  await set(SHOW_NSFW, true);
  expect(await handleNotification(notice)).toMatchObject({ screen: 'ChatScreen' });
});

test('the assistant answers the quick prompts of an adult character while adult content is off', async () => {
  const action = { id: 1, title: 'Dance', prompt: 'Dance!', instructions: null, characterId: vera };
  const prompts = new QuickPrompts();
  // Reloads the home state and the prompts first, since both depend on the setting. Returns who
  // answers and which picture is shown.
  const answering = async () => {
    await Promise.all([refreshHome(), prompts.load()]);
    return [characterOf(action, home.getState())?.id, prompts.pictureOf(action)];
  };
  expect(await answering()).toEqual([vera, expect.not.stringContaining('veyra')]);
  await set(SHOW_NSFW, false);
  expect(await answering()).toEqual(['veyra', VEYRA.imageName]);
});
