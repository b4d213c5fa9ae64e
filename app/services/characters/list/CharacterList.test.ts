/*
 * Drives the character list the way its screen does, with drags, searches, filters and dialogs,
 * and compares what it shows and stores. Each test starts without user characters, stored order,
 * filters or favourites, and with the presets hidden unless it turns them on. Order and filters
 * are written in the background, so tests wait for the store before they open a second list to see
 * what was kept. Alerts and text prompts are replaced by prepared answers.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { CHARACTERS } from '../../../models/characters/CHARACTERS.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { DEFAULT_CHARACTER_OPTIONS, saveCharacter } from '../savedCharacters.ts';
import { toggleFilterTypes, toggleSort } from './CharacterFilters.ts';
import { CharacterList } from './CharacterList.ts';
import type { CharFolder } from './characterOrder.ts';

/**
 * The key under which the list stores its order. Tests also write to it, to start with an order of
 * their own.
 */
const ORDER = 'character-order-settings';
const show = vi.spyOn(phone.alerts, 'show');
const prompt = vi.spyOn(phone.alerts, 'prompt');

const NOBODY = {
  ...DEFAULT_CHARACTER_OPTIONS,
  personality: '',
  scenario: '',
  image: null,
  backgroundImage: null,
  chatBackgroundImage: null,
  creator: '',
  greetings: [],
  source: '',
  voice: null,
  enableToolkit: false,
};

/**
 * Returns the row number; the character's id is that number with "custom-" in front.
 */
const add = (name: string, ...tags: string[]) =>
  saveCharacter({ ...NOBODY, name, description: `This is ${name}.`, tags });

beforeEach(async () => {
  // The reset also drops prepared answers that a test didn't use up. Button 0 means that a
  // question is not confirmed.
  show.mockReset().mockResolvedValue(0);
  prompt.mockReset();
  const database = await Database.getInstance();
  for (const { id } of await database.CHARACTERS.getAllUserCharacters())
    await database.CHARACTERS.deleteUserCharacterById(id);
  for (const key of [ORDER, 'selected-filters-setting', 'selected-filters-tags-setting', 'char-sort-setting'])
    await phone.store.remove(key);
  await UserSettingsService.removeSetting(UserSettingKey.FAVOURITE_CHARACTERS_SETTING);
  // With the presets hidden, a list shows just the characters that the test adds.
  await UserSettingsService.saveSetting(UserSettingKey.HIDE_PRESET_CHARACTERS, true);
});

async function open(): Promise<CharacterList> {
  const list = new CharacterList();
  // Starts the first load and stops listening right away. The load still finishes, and afterwards
  // the list changes only through the calls of the test.
  list.begin()();
  await vi.waitFor(() => expect(list.state.getState().loading).toBe(false), 10_000);
  return list;
}

/** "a,b folder[c+d]" */
const shown = (list: CharacterList) =>
  list.state
    .getState()
    .entries.map(({ path, characters }) => {
      // A character outside a folder has an empty path and is shown by name alone.
      const names = characters.map(({ charCard }) => charCard.data.name).join('+');
      return path ? `${path}[${names}]` : names;
    })
    .join(',');

/**
 * Finds the entry on the current page, be it the character alone or the folder around it.
 */
const entry = (list: CharacterList, name: string) =>
  list.state
    .getState()
    .entries.find(({ characters }) => characters.some(({ charCard }) => charCard.data.name === name)) as CharFolder;

/** Simulates a drag of `name` to the position before `next`. */
function dragBefore(list: CharacterList, name: string, next: string) {
  const dragged = entry(list, name);
  // The dragged entry is taken out before the position is looked up. For "e" before "b" in
  // a,b,c,d,e the rest is a,b,c,d, "b" is at 1, and the result is a,e,b,c,d.
  const others = list.state.getState().entries.filter((one) => one !== dragged);
  list.onGridDragRelease(others.toSpliced(others.indexOf(entry(list, next)), 0, dragged), dragged);
}

/**
 * The entries keep their order here, because a drop onto another entry is told by the third
 * argument.
 */
const dragOnto = (list: CharacterList, name: string, target: string) =>
  list.onGridDragRelease(list.state.getState().entries, entry(list, name), entry(list, target));

test('folders and order are stored, and a folder can be renamed and dissolved', async () => {
  // Added one after another, so that the ids rise in this order, which is the order without a
  // stored one.
  for (const name of ['a', 'b', 'c', 'd', 'e']) await add(name);
  const list = await open();
  dragBefore(list, 'e', 'b');
  expect(shown(list)).toBe('a,e,b,c,d');
  // The first drop creates a folder at the position of "c"; the second adds to it.
  dragOnto(list, 'a', 'c');
  dragOnto(list, 'd', 'c');
  const { path } = entry(list, 'c');
  expect(path).toMatch(/^\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d$/);
  expect(shown(list)).toBe(`e,b,${path}[a+c+d]`);
  // The second folder may be created within the same second as the first. Names are made from the
  // time, so this checks that they still differ.
  dragOnto(list, 'b', 'e');
  expect(entry(list, 'b').path).not.toBe(path);
  // "b" is now in a folder with "e", so this drags a folder onto a folder, which is refused.
  dragOnto(list, 'b', 'c');
  expect(show).toHaveBeenLastCalledWith('Nested folders not supported', expect.any(String));

  // Button 1 is OK. The slash matters because stored ids have one between folder and character, as
  // in "One/custom-1", so the test goes on with the name that the call returns.
  prompt.mockResolvedValueOnce({ button: 1, text: 'Home/Friends ' });
  const name = await list.renameFolder(entry(list, 'c'));
  // The first question is cancelled and the second confirmed.
  show.mockResolvedValueOnce(0).mockResolvedValueOnce(1);
  expect(await list.dissolveFolder(entry(list, 'e'))).toBe(false);
  await list.dissolveFolder(entry(list, 'e'));
  await vi.waitFor(async () => expect(await phone.store.get(ORDER)).toContain('Home'), 10_000);
  const again = await open();
  expect(shown(again)).toBe(`b,e,${name}[a+c+d]`);
  again.searchCharacter('d');
  // Called directly, so as not to wait for the delay after typing.
  again.updatePage();
  show.mockResolvedValueOnce(1);
  await again.dissolveFolder(entry(again, 'd'));
  // The search is for "d" alone, but the question must count all three characters of the folder.
  expect(show).toHaveBeenLastCalledWith(`Dissolve "${name}"?`, expect.stringContaining(': 3'), expect.anything());
  again.searchCharacter('');
  again.updatePage();
  expect(shown(again)).toBe('b,e,a,c,d');
});

test('hidden entries keep their position when others are moved', async () => {
  for (const name of ['a1', 'b', 'a2', 'c', 'a3', 'd']) await add(name, name.startsWith('a') ? 'A' : 'Other');
  const list = await open();
  list.filter({ ...list.state.getState().filters, tags: ['a'] });
  expect(shown(list)).toBe('a1,a2,a3');
  dragBefore(list, 'a3', 'a2');
  // "a3" goes right before "a2", its next visible neighbour. In the full order a1,b,a2,c,a3,d that
  // gives a1,b,a3,a2,c,d, so "b", "c" and "d" keep their order.
  expect(shown(list)).toBe('a1,a3,a2');
  list.filter({ ...list.state.getState().filters, tags: [] });
  expect(shown(list)).toBe('a1,b,a3,a2,c,d');
});

test("entries can't be moved when sorted by name, and the sort order is stored", async () => {
  for (const name of ['b', 'C', 'a']) await add(name);
  const list = await open();
  list.filter(toggleSort(list.state.getState().filters, 'name'));
  // Upper and lower case make no difference when sorting by name.
  expect(shown(list)).toBe('a,b,C');
  dragBefore(list, 'C', 'a');
  expect(show).toHaveBeenLastCalledWith('Re-ordering disabled', expect.stringContaining('"Custom"'));
  // A refused drag must not store an order either.
  expect(await phone.store.get(ORDER)).toBeNull();
  // Choosing the same sort order twice reverses it, and the second list below has to start
  // reversed as well.
  list.filter(toggleSort(list.state.getState().filters, 'name'));
  expect(shown(list)).toBe('C,b,a');
  await vi.waitFor(async () => expect(await phone.store.get('char-sort-dir-setting')).toBe('desc'), 10_000);
  expect(shown(await open())).toBe('C,b,a');
});

test('one matching filter is enough; pages, search and hidden characters', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.HIDE_PRESET_CHARACTERS, false);
  // The last of the 31 is an adult character and stays hidden, which leaves 30.
  for (let i = 0; i < 31; i++) await add(`Person ${i}`, i === 30 ? 'NSFW' : 'Crowd');
  const list = await open();
  const state = () => list.state.getState();
  const count = () => state().entries.length;
  const builtIn = CHARACTERS.filter(({ type }) => type !== 'live2d').length;
  // A page has 30 entries, so the 30 new characters and the built-in ones need a second page.
  expect(state()).toMatchObject({ totalPages: Math.ceil((builtIn + 30) / 30), hidesNsfw: true });

  list.goToPage(1);
  // The first page takes 30 entries, so as many remain as there are built-in characters.
  expect(count()).toBe(builtIn);
  list.searchCharacter('PERSON 2');
  // "Person 2" and "Person 20" to "Person 29" match, which makes 11. The search ignores case and
  // runs after a short delay.
  await vi.waitFor(() => expect(count()).toBe(11), 10_000);
  // The search also leads back to the first page; the second was open before.
  expect(state()).toMatchObject({ page: 0, totalPages: 1 });
  list.searchCharacter('');
  const kip = CHARACTERS.find(({ id }) => id === 'kip');
  if (kip) await list.toggleFavouriteCharacter(kip);
  // KIP passes as a favourite and Writer by the tag; neither meets both conditions.
  list.filter({ ...toggleFilterTypes(state().filters, 'Favourites'), tags: ['writer', 'gone'] });
  expect(shown(list)).toBe('Writer,KIP');
  // A filter for a tag that no longer exists can still be removed.
  expect(state().uniqueTags).toContain('gone');
  list.filter({ ...state().filters, types: [], tags: ['gone'] });
  expect(state()).toMatchObject({ entries: [], totalPages: 0, page: 0 });
});

test("sorted by date, the built-in characters have their fixed order, not the user's", async () => {
  await UserSettingsService.saveSetting(UserSettingKey.HIDE_PRESET_CHARACTERS, false);
  const list = await open();
  // Changes the user's order first, to show that sorting by date takes no notice of it.
  dragBefore(list, 'KIP', 'Veyra');
  expect(shown(list)).toMatch(/^KIP,Veyra,/);
  list.filter({ ...list.state.getState().filters, sort: 'id', direction: 'asc' });
  expect(shown(list)).toMatch(/^Veyra,Writer,Davuz,KIP,/);
  // The search is cleared, so that a new character is visible.
  list.searchCharacter('kip');
  await vi.waitFor(() => expect(shown(list)).toBe('KIP'), 10_000);
  await add('Newcomer');
  // The list no longer listens to events, so it has to be told to load again.
  await list.loadCharacters();
  expect(list.state.getState().search).toBe('');
  expect(shown(list)).toMatch(/Newcomer$/);
});

test('an invalid stored order is ignored; a character with two positions gets its default one', async () => {
  const ids: number[] = [];
  for (const name of ['a', 'b', 'c']) ids.push(await add(name));
  // Half a JSON text can't be parsed, so the characters appear in their default order.
  await phone.store.set(ORDER, '{"half');
  expect(shown(await open())).toBe('a,b,c');
  const [a, b, c] = ids.map((id) => `custom-${id}`);
  // "a" is in two folders, so both places are dropped and it goes to the front, its default
  // position. "custom-9999" doesn't exist, which leaves "b" alone in "One".
  const order = [
    { id: `${c}`, priority: 0 },
    { id: `One/${a}`, priority: 5 },
    { id: `Two/${a}`, priority: 6 },
    { id: `One/${b}`, priority: 5 },
    { id: 'One/custom-9999', priority: 5 },
  ];
  await phone.store.set(ORDER, JSON.stringify(order));
  expect(shown(await open())).toBe('a,c,One[b]');
});
