/*
 * Runs the scene editor, the scene list and the description writer against one database and one
 * file storage that the tests here share, with alerts replaced by a mock. The edit helper collects
 * its editors in an array, and afterEach closes them and removes the draft of a new scene, so that
 * neither reaches the next test. Scenes are deleted before each test, which lets onlyScene return
 * what the current test has saved. Most tests act through the editor and then compare its state
 * with the stored rows, the files and the alerts.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { OpenAiServer } from '../../../tests/support/openAiServer.ts';
import { IMAGE_GEN_CACHE_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { SD_MODELS, SDBaseType } from '../../models/SDModels.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { formatScenarioPrompt } from './ScenarioWriter.ts';
import { SceneEditor } from './SceneEditor.ts';
import { findBackground, SceneList } from './SceneList.ts';
import { sceneKey } from './sceneKey.ts';
import { withAddresses } from './scenePictures.ts';
import { summariseScene } from './sceneSummary.ts';
import { TEMPLATE_SCENES } from './TEMPLATE_SCENES.ts';
import { unsavedSceneKey } from './unsavedScene.ts';

/**
 * Each alert is answered with 1. The draft test depends on this answer: with it, the editor takes
 * over the draft it has found.
 */
const alerts = vi.fn(async (_title: string, _message?: string) => 1);
/**
 * Serves both as the picked photo and as the generated picture, which the local server sends in
 * base64.
 */
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
let database: Database;
const opened: SceneEditor[] = [];

beforeAll(async () => {
  await makeStartFolders();
  database = await Database.getInstance();
});
beforeEach(async () => {
  // Forgets the earlier calls but keeps the answer, so toHaveBeenCalledOnce counts the alerts of
  // the current test alone.
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
  for (const { id } of await database.getAllRoleplayScenes()) await database.deleteRoleplaySceneById(id);
});
afterEach(async () => {
  // splice(0) empties the array while it hands over the editors, so a later afterEach doesn't get
  // them again. Some tests have closed their editor themselves, so close must bear a second call.
  await Promise.all(opened.splice(0).map((editor) => editor.close()));
  // Comes after the closing, so that a draft written up to that moment goes too. Otherwise the
  // next edit(null) would start with an offer to restore it.
  await phone.store.remove(unsavedSceneKey(0));
});

/**
 * Opens an editor and waits until it has loaded. The returned state is a function: call it again
 * after each change, because an earlier result is an old snapshot.
 */
async function edit(inputScene: RoleplayScene | null) {
  const onEnd = vi.fn();
  const editor = new SceneEditor({ inputScene, onEnd });
  opened.push(editor);
  await editor.open();
  return { editor, state: editor.state.getState, onEnd };
}

/** A scene with two characters of its own. */
async function writeTavern() {
  const { editor, onEnd } = await edit(null);
  editor.state.setState({ basicMode: true });
  editor.validateSceneName('Tavern');
  editor.validateSceneDesc('Rain drums on the roof.');
  // The index fits both lists: each new character is added at the end, so Anna gets position 0 and
  // Boris position 1.
  for (const [at, name] of ['Anna', 'Boris'].entries()) {
    editor.addBasicCharacter();
    editor.changeBasicCharacter(at, { name, description: 'thirsty' });
  }
  // Saving returns the position of an error, so undefined means that the scene was stored.
  expect(await editor.saveScene()).toBeUndefined();
  expect(onEnd).toHaveBeenCalledOnce();
  return onlyScene();
}

/**
 * Throws for no scene and for several, so a test also fails here if saving an existing scene adds
 * a second one.
 */
async function onlyScene(): Promise<RoleplayScene> {
  const [scene, ...others] = await database.getAllRoleplayScenes();
  if (!scene || others.length) throw new Error('There is not one scene');
  return scene;
}

test('a scene is created, listed and started, and its characters keep their ids when it is edited', async () => {
  const scene = await writeTavern();
  const list = new SceneList();
  await list.load();
  const { tab, selectedId, scenes } = list.state.getState();
  expect({ tab, selectedId }).toEqual({ tab: 'mine', selectedId: scene.id });
  const [listed] = scenes;
  if (!listed) throw new Error('It is not listed');
  expect(listed.numChars).toBe(2);
  const before = await list.startRoleplay(listed);
  // The scene has no picture of its own. Its stored path is null, and the chat falls back to the
  // default background.
  expect(before).toMatchObject({ roleplayId: scene.id, sceneName: 'Tavern', background: 'default_character_bg.jpg' });
  expect(before?.participants.map(({ charCard }) => charCard.data.description)).toEqual([
    'Anna: thirsty',
    'Boris: thirsty',
  ]);

  // The list holds relative paths, while the editor works with addresses, by which storePicture
  // recognises pictures that are stored already.
  const { editor } = await edit(withAddresses(listed));
  editor.removeBasicCharacter(0);
  editor.addBasicCharacter();
  // Removing Anna moves Boris from position 1 to 0, so the new character is at position 1.
  editor.changeBasicCharacter(1, { name: 'Cleo', description: 'sings' });
  await editor.saveScene();
  // The listed scene is older than the edit, but this does no harm: its own characters are read
  // from the database by the scene's id.
  const after = await list.startRoleplay(listed);
  // A participant's id is made from the id of the database row. Equal ids before and after show
  // that the row of Boris was kept and not written anew, so his old messages still belong to him.
  expect(after?.participants[0]?.id).toBe(before?.participants[1]?.id);
  expect(after?.participants.map(({ charCard }) => charCard.data.name)).toEqual(['Boris', 'Cleo']);

  const keptByEngine = `${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/${sceneKey(scene.id)}`;
  await phone.files.writeText(keptByEngine, 'state');
  const chat = {
    name: '',
    displayPrompt: null,
    overrideGreeting: null,
    overrideScene: null,
    created: 1,
    metaData: null,
  };
  // One chat belongs to the scene and one to another id. After the scene is deleted, exactly one
  // of the two messages must be left.
  for (const roleplayId of [scene.id, scene.id + 1]) {
    const sessionId = `scene ${roleplayId}`;
    await database.insertOrUpdateChatHistoryGroup({ ...chat, sessionId, characterId: null, roleplayId });
    await database.insertChatHistory({ sessionId, timestamp: 1, message: 'Hi', characterId: 'user' });
  }
  await list.deleteRoleplayScene(scene.id);
  expect(await database.getNumberOfChatHistoryMessages()).toBe(1);
  expect(await phone.files.exists(keptByEngine)).toBe(false);
  expect(list.state.getState().scenes).toEqual([]);
  // With no scene of the user left, the background comes from the first template.
  expect(findBackground(list.state.getState())).toBe(TEMPLATE_SCENES[0]?.chatBackgroundImage);
  expect(await database.getAllRoleplaySceneCharacters()).toEqual([]);
});

test('deleted characters are not counted, and a scene needs two characters to start', async () => {
  // The library has the first id but not the second. Participants are found by filtering the
  // library, so an unknown id drops out silently and the count is 1, not 2.
  const scene = { ...(await writeTavern()), basicMode: false, participants: 'veyra,deleted' };
  await database.updateRoleplayScene(scene, []);
  const list = new SceneList();
  await list.load();
  const [listed] = list.state.getState().scenes;
  expect(listed?.numChars).toBe(1);
  // If nothing were listed, this would be undefined too, but the line before has already ruled
  // that out.
  expect(listed && (await list.startRoleplay(listed))).toBeUndefined();
  expect(alerts).toHaveBeenCalledOnce();
});

test('saving returns the position of the first error', async () => {
  const { editor, state } = await edit(null);
  expect(await editor.saveScene()).toBe('name');
  // This name has 16 characters and fails; the next one has 15, the space included, and passes.
  // The description below has exactly the 10 characters it needs.
  editor.validateSceneName('Sixteen letters.');
  expect(state().nameError).toBe('Scene name must be at less than 15 characters');
  editor.validateSceneName('Fifteen letters');
  expect(await editor.saveScene()).toBe('description');
  editor.validateSceneDesc('Ten signs.');
  expect(await editor.saveScene()).toBe('characters');
  expect(state().charactersError).toBe('You must have at least 2 characters in the scene');
  editor.switchBasicMode(true);
  // Each case is given to the first character while the second stays Anna. The last one breaks two
  // rules, a name of 2 characters and a description of 1, and shows that the description is
  // reported first.
  const cases: [name: string, description: string, problem: string][] = [
    ['USER', 'curious', 'Character cannot be named "User". Please go to your profile and change your name.'],
    ['Anna', 'curious', 'Character name must be unique'],
    ['Al', 'curious', 'Al: name must be at least 3 characters'],
    ['Al', 'x', 'Al: description must be at least 3 characters'],
  ];
  editor.addBasicCharacter();
  editor.addBasicCharacter();
  editor.changeBasicCharacter(1, { name: 'Anna', description: 'warm' });
  for (const [name, description, problem] of cases) {
    editor.changeBasicCharacter(0, { name, description });
    expect(await editor.saveScene()).toBe('characters');
    expect(state().charactersError).toBe(problem);
  }
  expect(await database.getAllRoleplayScenes()).toEqual([]);
});

test('saving waits until everything is loaded, and templates are not changed', async () => {
  const [, light] = TEMPLATE_SCENES;
  const editor = new SceneEditor({ inputScene: light ?? null, onEnd: () => {} });
  // Not awaited, so the save below begins while the scene is still loading. This local promise
  // hides the shared array of the same name, so afterEach doesn't close this editor.
  const opened = editor.open();
  expect(await editor.saveScene()).toBe('characters');
  await opened;
  // The second ryu must have no effect: the stored list is "ryu,hana".
  for (const id of ['ryu', 'hana', 'ryu']) editor.addCharacter(id);
  await editor.saveScene();
  const scene = await onlyScene();
  // The database returns basicMode as the number 0, although its type says boolean. Test it for
  // truth and don't compare it with false.
  expect(scene).toMatchObject({ name: 'The Light', participants: 'ryu,hana', basicMode: 0 });
  for (const picture of ['image', 'backgroundImage', 'chatBackgroundImage'] as const) {
    const copy = `/documents/${scene[picture]}`;
    expect(await phone.files.readBytes(copy)).toEqual(await phone.files.readAsset(light?.[picture] ?? ''));
    // The storage outlives the test, and the picture test below expects exact numbers of files in
    // this folder.
    await phone.files.delete(copy);
  }

  const again = new SceneEditor({ inputScene: withAddresses(scene), onEnd: () => {} });
  // Saves during loading again. If it didn't wait, the characters would not be there yet, and the
  // stored scene would change or the save would be refused.
  void again.open();
  await again.saveScene();
  expect(await onlyScene()).toEqual(scene);
});

test('an unsaved scene is offered at the next visit, until it is saved', async () => {
  const first = await edit(null);
  first.editor.validateSceneName('Tavern');
  first.editor.validateSceneDesc('Rain drums on the roof.');
  first.editor.addCharacter('ryu');
  // The scene now has a character of the library and, below, two of its own. The draft must bring
  // back both kinds, whichever mode is on.
  first.editor.switchBasicMode(true);
  for (const [at, name] of ['Anna', 'Boris'].entries()) {
    first.editor.addBasicCharacter();
    first.editor.changeBasicCharacter(at, { name, description: 'thirsty' });
  }
  await first.editor.close();

  const again = await edit(null);
  expect(alerts).toHaveBeenLastCalledWith('Saved data found', expect.anything(), expect.anything(), expect.anything());
  const { name, description, basicMode, basicCharacters, participants } = first.state();
  expect(again.state()).toMatchObject({ name, description, basicMode, basicCharacters, participants });
  expect(await again.editor.saveScene()).toBeUndefined();
  // Closing after a successful save must leave no draft, so the next new scene starts with an
  // empty name.
  await again.editor.close();
  expect((await edit(null)).state().name).toBe('');
  expect((await edit(withAddresses(await onlyScene()))).state().name).toBe('Tavern');
  // Four editors were opened in this test, but only the second found a draft.
  expect(alerts.mock.calls.filter(([title]) => title === 'Saved data found')).toHaveLength(1);
});

test("new pictures are copied immediately, and deleted if the scene isn't saved", async () => {
  const { url } = await localServer((_request, response) => {
    response.end(JSON.stringify({ images: [PICTURE.toString('base64')] }));
  });
  const painter = { ...SD_MODELS[0], id: 'mine', type: SDBaseType.SD_WEBUI, apiEndpoint: url };
  await UserSettingsService.saveSetting(UserSettingKey.SD_SAVED_MODELS, [painter as never]);
  await UserSettingsService.saveSetting(UserSettingKey.SD_SELECTED_MODEL_ID, 'mine');
  // What follows the last dot contains spaces and can't serve as an ending, so the stored copy
  // gets "jpg". The space and the percent sign check that the address isn't decoded on its way.
  const picked = '/temporary/my 100% photo.of the sea';
  await phone.files.writeBytes(picked, PICTURE);
  vi.spyOn(phone.images, 'pick').mockResolvedValue({
    files: [{ uri: `file://${picked}`, name: 'p', size: 1 }],
  } as never);
  const files = async () => (await phone.files.list('/documents/user-characters')).map(({ name }) => name);

  const { editor, state } = await edit(withAddresses(await writeTavern()));
  await editor.pictures.select('image');
  expect(state().image).toMatch(/^file:\/\/\/documents\/user-characters\/@sc_[-0-9a-f]{36}-sceneImg\.jpg$/);
  await editor.pictures.generate('chatBackgroundImage');
  expect(alerts.mock.calls).toEqual([]);
  // The generated picture was moved or copied out of the cache, and nothing stays behind there.
  expect(await phone.files.list(IMAGE_GEN_CACHE_PATH)).toEqual([]);
  // One picked and one generated picture, both stored before any save. Closing without saving must
  // then remove both.
  expect(await files()).toHaveLength(2);
  await editor.close();
  expect(await files()).toEqual([]);

  const second = await edit(withAddresses(await onlyScene()));
  await second.editor.pictures.select('image');
  // The second choice replaces the first, which no scene refers to any more. After saving, only
  // the file named in the row may be left.
  await second.editor.pictures.select('image');
  await second.editor.saveScene();
  await second.editor.close();
  const { image } = await onlyScene();
  expect(await files()).toEqual([image?.replace('user-characters/', '')]);
});

test("the model writes the description; after an error the user's text is restored", async () => {
  const server = await OpenAiServer.start();
  await UserSettingsService.saveInferenceSettings({
    ...DEFAULT_INFERENCE_SETTINGS,
    type: 'openai',
    modelPath: server.chatEndpoint,
    apiKey: 'key',
    apiModel: 'test-model',
  });
  const { editor, state } = await edit(withAddresses(await writeTavern()));
  server.willAnswer({ status: 500, body: 'no' });
  expect(await editor.writer.generateScenario()).toBe(false);
  expect(alerts).toHaveBeenCalledOnce();
  expect(state()).toMatchObject({ description: 'Rain drums on the roof.', isBusy: false });
  // The connection ends in the middle of the answer. The result is false, as after the error
  // above, but the text that has arrived is kept, without the part between the think tags.
  server.willAnswer({ pieces: ['<think>A door?</think>', 'A key'], breaksOff: true });
  expect(await editor.writer.generateScenario()).toBe(false);
  expect(state().description).toBe('A key');
  server.willAnswer('The door flies open.');
  editor.writer.randomizeCharScenario();
  // A set drops duplicates, so 7 means that seven different keywords were drawn.
  expect(new Set(editor.writer.state.getState().keywords.split(', ')).size).toBe(7);
  expect(await editor.writer.generateScenario()).toBe(true);
  expect(state().description).toBe('The door flies open.');
  expect(server.requests.at(-1)?.body.messages.at(-1).content).toContain('Anna: thirsty\n\nBoris: thirsty');
  await server.close();
});

test('the prompt for the description, and the summary for the model', () => {
  const basicCharacters = [
    { id: 0, name: 'The Knight', description: 'Loyal to {{user}}, wary of {{char}}.' },
    { id: 0, name: 'Mira', description: 'A quick-fingered thief.' },
  ];
  const cast = { basicMode: true, basicCharacters, participants: [] };
  const promptSettings = { ...DEFAULT_INFERENCE_SETTINGS.promptSettings, input_prefix: '<', input_suffix: '>' };
  // The filled template is put between the input prefix and suffix of the engine. In the
  // characters, {{user}} becomes "User", {{char}} becomes "assistant", and "The Knight" loses its
  // article.
  const wish = { keywords: 'castle', template: '{{characters}}|{{keywords}}' };
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, promptSettings };
  expect(formatScenarioPrompt(wish, { ...cast, engine })).toBe(
    '<Knight: Loyal to User, wary of assistant.\n\nMira: A quick-fingered thief.|castle>',
  );
  // Without an engine the template comes back as it is, placeholders included.
  expect(formatScenarioPrompt(wish, { ...cast, engine: null })).toBe(wish.template);
  expect(summariseScene({ ...cast, description: 'A ball.' })).toMatch(/Mira: A quick-fingered thief.\s+A ball./);
});
