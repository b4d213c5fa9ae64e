import type { Character } from '../../../models/characters/Character.ts';

/** The position of a character in the list. */
export interface CharacterOrderEntry {
  /** The character's id. In a folder it starts with the folder's name and "/". */
  id: string;
  priority: number;
}

/** An entry of the list: a folder, or a single character with the path "". */
export interface CharFolder {
  path: string;
  characters: Character[];
  priority: number;
}

const characterIdOf = ({ id }: CharacterOrderEntry) => id.slice(id.lastIndexOf('/') + 1);
const folderOf = ({ id }: CharacterOrderEntry) => (id.includes('/') ? id.slice(0, id.indexOf('/')) : '');

/** Sorts the characters in the user's order. Those without a unique position keep their default position. */
export function arrange(characters: readonly Character[], order: readonly CharacterOrderEntry[]): CharFolder[] {
  const places = new Map<string, CharacterOrderEntry | undefined>();
  for (const entry of order) {
    const id = characterIdOf(entry);
    places.set(id, places.has(id) ? undefined : entry);
  }
  const folders = new Map<string, CharFolder>();
  const arranged: CharFolder[] = [];
  for (const [index, character] of characters.entries()) {
    const place = places.get(character.id);
    const path = place ? folderOf(place) : '';
    const known = folders.get(path);
    if (known) {
      known.characters.push(character);
      continue;
    }
    const folder = { path, characters: [character], priority: place?.priority ?? index };
    if (path) folders.set(path, folder);
    arranged.push(folder);
  }
  return arranged.sort((a, b) => a.priority - b.priority);
}

/** Converts the arranged list into an order to store. Characters that are not in the list keep their entries. */
export function orderOf(
  arranged: readonly Pick<CharFolder, 'path' | 'characters'>[],
  before: readonly CharacterOrderEntry[],
): CharacterOrderEntry[] {
  const placed = new Set(arranged.flatMap(({ characters }) => characters.map(({ id }) => id)));
  return [
    ...before.filter((entry) => !placed.has(characterIdOf(entry))),
    ...arranged.flatMap(({ path, characters }, priority) =>
      characters.map(({ id }) => ({ id: path ? `${path}/${id}` : id, priority })),
    ),
  ];
}

const isSame = (a: CharFolder, b: CharFolder) =>
  a.path || b.path ? a.path === b.path : a.characters[0]?.id === b.characters[0]?.id;

/** Moves an entry directly before or after another one. */
export function moveNextTo(
  arranged: readonly CharFolder[],
  moved: CharFolder,
  neighbour: CharFolder,
  isBefore: boolean,
): CharFolder[] {
  const others = arranged.filter((entry) => !isSame(entry, moved));
  const complete = arranged.filter((entry) => isSame(entry, moved));
  const at = others.findIndex((entry) => isSame(entry, neighbour));
  return others.toSpliced(isBefore ? at : at + 1, 0, ...complete);
}

/** Puts a character into a folder, or into a new folder with another character. */
export function putTogether(
  arranged: readonly CharFolder[],
  character: Character,
  target: CharFolder,
  newFolder: string,
): CharFolder[] {
  return arranged.flatMap((entry) => {
    const characters = entry.characters.filter(({ id }) => id !== character.id);
    if (isSame(entry, target))
      return { ...entry, path: entry.path || newFolder, characters: [...characters, character] };
    return characters.length ? { ...entry, characters } : [];
  });
}

/** An unused name with the current time, such as "2025-01-02_10-11-12". */
export function nameOfNewFolder(arranged: readonly CharFolder[], now = Date.now()): string {
  const name = new Date(now).toISOString().replace('T', '_').replaceAll(':', '-').slice(0, 19);
  return arranged.some(({ path }) => path === name) ? nameOfNewFolder(arranged, now + 1000) : name;
}

/** Replaces "/", which separates folder and character in stored ids, by a similar character. */
export const folderName = (text: string) => text.trim().replaceAll('/', '\u2215') || 'New Folder';

const renamed = (order: readonly CharacterOrderEntry[], folder: string, start: string) =>
  order.map((entry) => (folderOf(entry) === folder ? { ...entry, id: `${start}${characterIdOf(entry)}` } : entry));

export const renameFolder = (order: readonly CharacterOrderEntry[], folder: string, name: string) =>
  renamed(order, folder, `${name}/`);

/** Removes a folder. Its characters take its position in the list. */
export const dissolveFolder = (order: readonly CharacterOrderEntry[], folder: string) => renamed(order, folder, '');
