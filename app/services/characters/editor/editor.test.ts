/*
 * Drives `CharacterEditor` as a user would, from opening through typing, picking files and saving,
 * and then reads the outcome back from the database and the files. All tests share one database,
 * one set of files and the spy `show`, which takes the place of the alerts. Rows stay in the table
 * between tests, so later tests compare the number of rows with the number before. The first test
 * to save a character expects an otherwise empty table, so it has to run before those that store
 * one.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { AGENTS_PATH } from '../../../config/folders.ts';
import { Database } from '../../database/Database.ts';
import type { UserCharacterV2Input } from '../../database/DBCharacterService.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { DEFAULT_IMAGE_GEN_FALLBACK_PHRASE } from '../../imagegen/ImageGenService.ts';
import { makeStartFolders } from '../../startup/storageFolders.ts';
import { getCharacterExpressionImages } from '../expressionImages.ts';
import { CharacterEditor } from './CharacterEditor.ts';
import { descriptionProblem, nameProblem } from './checks.ts';
import { splitTags } from './splitTags.ts';

const CHARACTERS = '/documents/user-characters';
/**
 * Resolves to 0 unless a test queues another answer. With 1, the question about saved data is
 * answered by taking up the unsaved changes.
 */
const show = vi.fn(async (_title: string, _message?: string) => 0);
const onSaved = vi.fn();

// Each of these three files holds its own name as text. So `empty.riv` has content, but not the
// `RIVE` at its start that `sea.RIV` has, and it can serve as an invalid animation.
beforeAll(async () => {
  await makeStartFolders();
  for (const name of ['face.png', 'other.png', 'empty.riv']) await phone.files.writeText(`/caches/${name}`, name);
  await phone.files.writeText('/caches/sea.RIV', 'RIVE and a figure');
});
beforeEach(() => {
  vi.restoreAllMocks();
  show.mockClear();
  onSaved.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(show as never);
});

/**
 * Filled by `edit`. Emptying it with `splice(0)` hands each editor to the cleanup once.
 */
const editors: CharacterEditor[] = [];
// Otherwise unsaved drafts would be written during the next test.
afterEach(() => Promise.all(editors.splice(0).map(({ core }) => core.unsaved.delete())));

/**
 * Id 0 stands for a new character. The editor isn't opened yet, so a test can type while loading
 * is still under way.
 */
function edit(characterId = 0): CharacterEditor {
  const editor = new CharacterEditor({ characterId, onSaved, onImported: () => {} });
  editors.push(editor);
  return editor;
}

async function opened(characterId = 0): Promise<CharacterEditor> {
  const editor = edit(characterId);
  await editor.open();
  return editor;
}

const table = async () => (await Database.getInstance()).CHARACTERS;

/**
 * Writes a row directly, without the editor. Id 0 makes it an insert, and the new id is returned.
 * Fields in `more` replace the defaults, including the whole card. The default card has only
 * `first_mes`; once the editor has saved it, 'Ahoy' is found in `alternate_greetings`.
 */
async function store(more: Partial<UserCharacterV2Input> = {}): Promise<number> {
  const card = { data: { name: 'Mia Stone', description: 'Keeps the lighthouse', first_mes: 'Ahoy', tags: ['sea'] } };
  const row = { id: 0, tavernCharacterCard: JSON.stringify(card), ...more } as UserCharacterV2Input;
  return (await table()).insertOrUpdateUserCharacterV2(row);
}

/**
 * For a missing row `card` is undefined, so a test that looks into it fails instead of passing by
 * accident.
 */
const read = async (id: number) => {
  const row = await (await table()).findUserCharacterById(id);
  return { ...row, card: JSON.parse(row?.tavernCharacterCard ?? '{}').data };
};

/**
 * Queues the same answer for both pickers, so a test needn't know which one opens. No names means
 * that the user cancelled. Each answer serves one pick, so this is called again before every
 * selection.
 */
const picks = (...names: string[]) => {
  const files: PickedFile[] = names.map((name) => ({ name, uri: `file:///caches/${name}`, size: 1 }));
  const picked = { cancelled: !files.length, files };
  vi.spyOn(phone.documents, 'pick').mockResolvedValueOnce(picked);
  vi.spyOn(phone.images, 'pick').mockResolvedValueOnce(picked);
};

// The two characters of 花子 pass where 'Al' fails, because the minimum is compared with
// `writtenLength` and not with `length`. The maximum does use `length`: 100 is not above 100 and
// passes, 101 is rejected.
test.each([
  ['USER', 'Character cannot be named User'],
  ['Al', 'Character name must be at least 3 characters'],
  [' \u200b\u200b\u200b', 'Character name must be at least 3 characters'],
  ['Ada', null],
  ['花子', null],
  ['a'.repeat(100), null],
  ['a'.repeat(101), 'Character name must be at less than 100 characters'],
])('the name %s: %s', (name, problem) => expect(nameProblem(name)).toBe(problem));

test('a description has at least ten characters', () => {
  expect(descriptionProblem('123456789')).toBe('Character description must be at least 10 characters');
  expect(descriptionProblem('1234567890')).toBeNull();
});

test('a new character is saved only with valid fields, and the list is notified', async () => {
  const told: unknown[] = [];
  const end = deviceEvents.on('refresh-characters', (payload) => told.push(payload));
  const editor = await opened();
  editor.validateCharacterName('Zoë Bell');
  editor.validateCharacterDesc('Too short');
  // Leaves the tab with the description, so that the failed save has to bring 'Core Info' back.
  // 'Too short' has 9 characters, one fewer than needed, while the name is valid and its error
  // stays null.
  editor.core.showTop('Appearance');
  await editor.onSaveChar();
  expect(editor.state.getState()).toMatchObject({ activeTab: 'Core Info', isSaving: false, nameError: null });
  expect(onSaved).not.toHaveBeenCalled();
  editor.validateCharacterDesc('Long enough');
  editor.core.change({ tags: ' Fantasy, , ELF ', greetings: ['Hi', ''] });
  // Two saves at once, like a double tap, must give one row, one call of `onSaved` and one event.
  await Promise.all([editor.onSaveChar(), editor.onSaveChar()]);
  expect(onSaved).toHaveBeenCalledOnce();
  expect(told).toEqual([[0]]);
  end();
  // Only true while no other test has stored a character.
  const [row, ...others] = await (await table()).getAllUserCharacters();
  expect(others).toEqual([]);
  expect(row).toMatchObject({
    imgGenFallbackPhrase: DEFAULT_IMAGE_GEN_FALLBACK_PHRASE,
    voiceId: null,
    sdModelId: null,
  });
  const { card } = await read(row?.id ?? 0);
  // The tags are put into lower case on saving, as `splitTags` itself keeps the case. The
  // greetings stay together in `alternate_greetings`, even the empty one, and `first_mes` is left
  // empty.
  expect(card).toMatchObject({ tags: ['fantasy', 'elf'], first_mes: '', alternate_greetings: ['Hi', ''] });
});

// `opening` is deliberately not awaited before typing and saving. The save has to wait for the
// stored values, since the name in the saved card was never typed, and loading must not put the
// old description back.
test("typed text isn't replaced when the character has loaded, and untouched values are saved unchanged", async () => {
  const id = await store({
    image: 'user-characters/mia.png',
    chatBackgroundImage: 'rive-eleonora',
    voiceId: 'native-gone',
    sdModelId: 'gone',
    agentIds: 'a,b',
    temp: 0,
    topP: -1,
    personalityHubId: 12,
  });
  // An expression picture already on disk, which a save without changes to the expressions must
  // leave alone.
  await phone.files.writeText(`${CHARACTERS}/custom-${id}-joy.png`, 'joy');
  const editor = edit(id);
  const opening = editor.open();
  editor.validateCharacterDesc('Sells maps of the sea');
  await editor.onSaveChar();
  await opening;
  const stored = await read(id);
  // `temp: 0` passes `checkSamplerValues` because 0 >= 0, while `topP: -1` becomes null and causes
  // the error shown below. The missing voice and model keep their ids; only the voice leads to a
  // warning.
  expect(stored).toMatchObject({
    image: 'user-characters/mia.png',
    chatBackgroundImage: 'rive-eleonora',
    voiceId: 'native-gone',
    sdModelId: 'gone',
    agentIds: 'a,b',
    temp: 0,
    topP: null,
    personalityHubId: 12,
    card: { name: 'Mia Stone', description: 'Sells maps of the sea', alternate_greetings: ['Ahoy'], tags: ['sea'] },
  });
  expect(await getCharacterExpressionImages(`custom-${id}`)).toHaveProperty('joy');
  // Sorted, so that the order in which the two alerts appear doesn't matter.
  expect(show.mock.calls.toSorted()).toEqual([
    ['Error', expect.stringContaining('Top percentage must be a number')],
    ['Warning', expect.stringContaining('native-gone is not found any more')],
  ]);
});

test('a character that could not be loaded is not overwritten', async () => {
  const id = await store();
  const characters = await table();
  // Rejects every attempt, including the one made while saving. Without the stored row the save
  // has to fail, or the fields that were never loaded would be lost.
  vi.spyOn(characters, 'findUserCharacterById').mockRejectedValue(new Error('The disk is away'));
  const editor = await opened(id);
  expect(show).toHaveBeenLastCalledWith('Error', 'Error loading character: The disk is away');
  editor.validateCharacterName('Somebody');
  editor.validateCharacterDesc('Somebody else');
  await editor.onSaveChar();
  expect(show).toHaveBeenLastCalledWith('Error', 'Failed to save character: The disk is away');
  vi.restoreAllMocks();
  expect((await read(id)).card.name).toBe('Mia Stone');
  await editor.onSaveChar();
  expect((await read(id)).card).toMatchObject({ name: 'Somebody', alternate_greetings: ['Ahoy'] });
});

test('unsaved changes are offered at the next visit of the same character, until they are saved', async () => {
  const id = await store();
  const first = await opened(id);
  first.validateCharacterDesc('A page that took an hour');
  first.core.change({ image: { uri: 'file:///caches/face.png' }, backgroundImage: { uri: 'file:///caches/gone.png' } });
  await first.close();
  // A new character has the key `unsaved_character_0`, so the changes kept under the other id
  // aren't offered here.
  await opened();
  expect(show).not.toHaveBeenCalled();

  show.mockResolvedValueOnce(1);
  const second = await opened(id);
  expect(show).toHaveBeenCalledExactlyOnceWith('Saved data found', expect.anything(), expect.anything(), {
    cancelable: false,
  });
  // `face.png` exists and is taken from the draft. `gone.png` doesn't, so `readUnsaved` skips it
  // and the stored value, null, stays.
  expect(second.state.getState()).toMatchObject({
    name: 'Mia Stone',
    description: 'A page that took an hour',
    image: { uri: 'file:///caches/face.png' },
    backgroundImage: null,
  });
  await second.onSaveChar();
  await second.close();
  // From here on no question may appear, neither for `third`, as the save has removed the draft,
  // nor for the last visit. There the text was changed and changed back, and a draft equal to the
  // shown values counts as none.
  show.mockClear();
  const third = await opened(id);
  third.validateCharacterDesc('Typed and');
  third.validateCharacterDesc('A page that took an hour');
  await third.close();
  await opened(id);
  expect(show).not.toHaveBeenCalled();
});

// No row has this id. The save must report that and not insert a new character in its place.
test('saving a deleted character fails', async () => {
  const editor = await opened(4711);
  editor.validateCharacterName('Somebody');
  editor.validateCharacterDesc('Somebody else');
  await editor.onSaveChar();
  expect(show).toHaveBeenLastCalledWith('Error', 'Failed to save character: Character ID 4711 not found');
  expect(onSaved).not.toHaveBeenCalled();
});

test('deleted documents are removed from the selection', async () => {
  const { REFERENCES } = await Database.getInstance();
  const kept = await REFERENCES.insertReferenceDocument('kept.txt', 'Kept');
  // Document 99 doesn't exist, so it is dropped from the selection as soon as the editor opens,
  // while agents are only sorted out on saving.
  const editor = await opened(await store({ referenceDocIds: `${kept},99` }));
  expect(editor.state.getState().referenceDocIds).toEqual([kept]);
  editor.toggleAttachedReferenceDoc(kept);
  expect(editor.state.getState().referenceDocIds).toEqual([]);
});

test('deleted agents are removed on the next save', async () => {
  await phone.files.makeFolder(AGENTS_PATH);
  const id = await store({ agentIds: 'gone,set-alarm' });
  const editor = await opened(id);
  // The toggle matters: it changes the selection, and only then is 'gone' dropped. In the earlier
  // test with `agentIds: 'a,b'` nothing is toggled, and the ids are stored as they were.
  editor.toggleCharacterAgent('set-timer');
  await editor.onSaveChar();
  expect(await read(id)).toMatchObject({ agentIds: 'set-alarm,set-timer' });
  await phone.files.delete(AGENTS_PATH);
});

test('a picture stays until another one is chosen; videos are allowed only as chat backgrounds', async () => {
  const { pictures, state } = await opened(await store({ image: 'user-characters/mia.png' }));
  // A cancelled pick.
  picks();
  await pictures.selectCharacterImage();
  expect(state.getState().image).toEqual({ uri: 'file:///documents/user-characters/mia.png' });
  picks('face.png');
  await pictures.selectCharacterImage();
  expect(state.getState().image).toEqual({ uri: 'file:///caches/face.png' });
  expect(show).not.toHaveBeenCalled();
  // Now no file counts as a picture. The chat background accepts `rain.webm` all the same, while
  // the other background refuses it and stays null, which accounts for the single error.
  vi.spyOn(phone.images, 'isPicture').mockResolvedValue(false);
  picks('rain.webm');
  await pictures.selectCharacterChatBgImage();
  picks('rain.webm');
  await pictures.selectCharacterBgImage();
  expect(state.getState()).toMatchObject({
    chatBackgroundImage: { uri: 'file:///caches/rain.webm' },
    backgroundImage: null,
  });
  expect(show).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('not a picture'));
});

test('an animation with an existing file name gets its own file with a valid extension', async () => {
  const { pictures, state } = await opened();
  const names = new Set<string | null>();
  // The same file twice must give two names, or the second animation would overwrite the first.
  // The state holds the bare file name within the characters folder, and `.RIV` becomes `.riv`.
  for (const name of ['sea.RIV', 'sea.RIV']) {
    picks(name);
    await pictures.selectCharacterChatAnimatedBgImage();
    names.add(state.getState().chatAnimatedBackgroundImage);
  }
  expect(names.size).toBe(2);
  for (const name of names) expect(await phone.files.readText(`${CHARACTERS}/${name}`)).toBe('RIVE and a figure');
  expect([...names][0]).toMatch(/-sea\.riv$/);
  // The first has the wrong extension, the second the right one but the wrong content.
  for (const name of ['sea.riv.png', 'empty.riv']) {
    show.mockClear();
    picks(name);
    await pictures.selectCharacterChatAnimatedBgImage();
    expect(show.mock.lastCall?.[0]).toBe('Invalid File');
  }
});

/**
 * Zips a folder of small text files into the caches, ready for `picks`. Each text names its
 * archive and file. The subfolder `inside` is made in any case, so that files can be put there.
 */
async function archive(name: string, files: string[]): Promise<void> {
  const folder = `/temporary/${name}`;
  await phone.files.makeFolder(`${folder}/inside`);
  for (const file of files) await phone.files.writeText(`${folder}/${file}`, `${name} ${file}`);
  await phone.zip.zip(folder, `/caches/${name}.zip`);
}

test('the pictures of two archives are stored, and a removed one stays removed', async () => {
  const id = await store();
  await archive('one', ['joy-1.png', '.DS_Store', 'inside/fear.png']);
  await archive('two', ['Anger.png', 'Anger-2.png', 'constructor.png', 'fear.txt']);
  // The files hold only text, so the extension decides here what counts as a picture. `.DS_Store`
  // and `fear.txt` don't.
  vi.spyOn(phone.images, 'isPicture').mockImplementation(async (source) => String(source).endsWith('.png'));
  const editor = await opened(id);
  for (const name of ['one.zip', 'two.zip']) {
    picks(name);
    await editor.expressions.importExpressionsFromZip();
  }
  // `anger` is missing here because it already has a place among the first 28 keys. Names that
  // match no expression are appended in lower case. `constructor` is a hard one, since every plain
  // object inherits a property of that name. The picture in the subfolder isn't imported.
  expect(Object.keys(editor.state.getState().expressions).slice(28)).toEqual(['joy-1', 'anger-2', 'constructor']);
  const other = await opened(id);
  picks('two.zip');
  await other.expressions.importExpressionsFromZip();
  // Nothing is listed after this save, so the numbered variant `anger-2` goes along with `anger`,
  // and `constructor` isn't reported as an expression.
  other.expressions.removeCharacterExpressionImage('anger');
  await other.onSaveChar();
  expect(await getCharacterExpressionImages(`custom-${id}`)).toEqual({});
  await editor.onSaveChar();
  const pictures = () => getCharacterExpressionImages(`custom-${id}`);
  // The first editor still has its own pictures and stores them after the other one has saved.
  // `joy-1` is listed as `joy`.
  expect(Object.keys(await pictures())).toEqual(['anger', 'joy']);

  const again = await opened(id);
  // The pictures may arrive after `open` has finished, so removing one has to wait for them.
  await vi.waitFor(() => expect(again.state.getState().expressions.joy).toBeTruthy());
  again.expressions.removeCharacterExpressionImage('joy');
  await again.onSaveChar();
  expect(Object.keys(await pictures())).toEqual(['anger']);
});

test("a removed picture whose name isn't an expression takes no other one along", async () => {
  const id = await store();
  // 'sad' is the beginning of 'sadness'. Deleting every file whose name starts with the removed
  // name would take both.
  await archive('words', ['sad.png', 'sadness.png']);
  const editor = await opened(id);
  picks('words.zip');
  await editor.expressions.importExpressionsFromZip();
  editor.expressions.removeCharacterExpressionImage('sad');
  await editor.onSaveChar();
  expect(Object.keys(await getCharacterExpressionImages(`custom-${id}`))).toEqual(['sadness']);
});

test('an archive without pictures is an error', async () => {
  // The only picture lies in a subfolder, where the import doesn't look, so nothing usable is
  // found.
  await archive('empty', ['inside/joy.png']);
  const editor = await opened();
  picks('empty.zip');
  await editor.expressions.importExpressionsFromZip();
  expect(show.mock.lastCall).toEqual(['Error', expect.stringContaining('Unable to import character expressions.')]);
});

test('a new character is not partly stored if its picture is missing', async () => {
  const before = (await (await table()).getAllUserCharacters()).length;
  const editor = await opened();
  editor.validateCharacterName('Somebody');
  editor.validateCharacterDesc('Somebody else');
  // Set directly, without a pick, to a file that doesn't exist. Storing the expression fails, and
  // the number of rows shows that no character is left behind.
  editor.core.changeExpressions({ joy: { uri: 'file:///caches/gone.png' } });
  await editor.onSaveChar();
  expect(show.mock.lastCall?.[1]).toContain('Failed to save character: Failed to save character expression: ');
  expect(await (await table()).getAllUserCharacters()).toHaveLength(before);
});

test("after a crash while saving a new character, it isn't created twice", async () => {
  const before = (await (await table()).getAllUserCharacters()).length;
  const editor = await opened();
  editor.validateCharacterName('Cut off');
  editor.validateCharacterDesc('Was being stored.');
  // The app closes before the draft is deleted.
  vi.spyOn(phone.store, 'remove').mockReturnValue(new Promise(() => {}));
  // Can't be awaited, because the save hangs at the removal of the draft.
  void editor.onSaveChar();
  await vi.waitFor(async () => expect(await (await table()).getAllUserCharacters()).toHaveLength(before + 1));
  // At this moment the row is stored and the draft still exists, which is the state a crash would
  // leave. The real `remove` is then put back so that the next save can finish.
  await vi.waitFor(() => expect(phone.store.remove).toHaveBeenCalled());
  vi.mocked(phone.store.remove).mockRestore();

  show.mockResolvedValueOnce(1);
  const again = await opened();
  expect(again.state.getState().name).toBe('Cut off');
  again.validateCharacterDesc('Was stored once.');
  // Has to update the row from the interrupted save. The draft's `mark` leads back to it, although
  // the editor was opened with id 0.
  await again.onSaveChar();
  const rows = await (await table()).getAllUserCharacters();
  expect(rows).toHaveLength(before + 1);
  expect((await read(rows.at(-1)?.id ?? 0)).card).toMatchObject({ name: 'Cut off', description: 'Was stored once.' });
  // The next new character is a different one.
  const next = await opened();
  next.validateCharacterName('Another');
  next.validateCharacterDesc('Was stored once.');
  await next.onSaveChar();
  expect(await (await table()).getAllUserCharacters()).toHaveLength(before + 2);
});

test('a crash before the draft is deleted takes no picture from the character, and afterwards no copy is left', async () => {
  const picked = '/caches/picked/7a/face.png';
  await phone.files.makeFolder('/caches/picked/7a');
  await phone.files.writeText(picked, 'face');
  const editor = await opened();
  editor.validateCharacterName('Pictured');
  editor.validateCharacterDesc('Has a face of her own.');
  editor.core.change({ image: { uri: `file://${picked}` } });
  // The draft still names the picked copy when the save is cut off. Had the copy been deleted by
  // then, `readUnsaved` would skip the image and the reopened form would lack it.
  vi.spyOn(phone.store, 'remove').mockReturnValue(new Promise(() => {}));
  void editor.onSaveChar();
  await vi.waitFor(() => expect(phone.store.remove).toHaveBeenCalled());
  vi.mocked(phone.store.remove).mockRestore();

  show.mockResolvedValueOnce(1);
  await (await opened()).onSaveChar();
  const [stored] = (await (await table()).getAllUserCharacters()).slice(-1);
  expect(await phone.files.readText(`/documents/${stored?.image}`)).toBe('face');
  // Once a save has run to its end, the character has its own file and the picked copy is gone.
  expect(await phone.files.exists(picked)).toBe(false);
});

test('unknown fields of the card are kept when the character is edited', async () => {
  const card = {
    data: { name: 'Mia Stone', description: 'Keeps the lighthouse', character_book: { entries: ['Salt'] } },
  };
  const id = await store({ tavernCharacterCard: JSON.stringify(card) });
  // Two rounds, because the first moves `character_book` into `unused`. The second must keep it
  // there and not wrap it in another `unused`.
  for (const name of ['Mia Salt', 'Mia Rock']) {
    const editor = await opened(id);
    editor.validateCharacterName(name);
    await editor.onSaveChar();
  }
  expect((await read(id)).card).toMatchObject({ name: 'Mia Rock', unused: { character_book: { entries: ['Salt'] } } });
});

test('tags are separated by the commas of every script', () => {
  // The empty pieces between ， and the comma after it, and behind the last ، are dropped. 'Elf'
  // keeps its capital.
  expect(splitTags('友だち、料理，, Elf ، ')).toEqual(['友だち', '料理', 'Elf']);
});
