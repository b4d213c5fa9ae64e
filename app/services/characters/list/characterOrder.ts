import type { Character } from '../../../models/characters/Character.ts';

/** Where a character stands. */
export interface CharacterOrderEntry {
  /** The character's id; in a folder, after the folder's name and "/". */
  id: string;
  priority: number;
}

/** One place in the list: a folder, or a character outside all folders, whose path is "". */
export interface CharFolder {
  path: string;
  characters: Character[];
  priority: number;
}

const characterIdOf = ({ id }: CharacterOrderEntry) => id.slice(id.lastIndexOf('/') + 1);
const folderOf = ({ id }: CharacterOrderEntry) => (id.includes('/') ? id.slice(0, id.indexOf('/')) : '');

/** All characters in the user's own order. Who has no place yet, or several, stands where the app lists them. */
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

/** The order that brings the characters back to these places. Characters that aren't among them keep theirs. */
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

/** The list after one of its entries has moved to the place before or behind its new neighbour. */
export function movedBeside(
  arranged: readonly CharFolder[],
  moved: CharFolder,
  neighbour: CharFolder,
  isBefore: boolean,
): CharFolder[] {
  const others = arranged.filter((entry) => !isSame(entry, moved));
  const whole = arranged.filter((entry) => isSame(entry, moved));
  const at = others.findIndex((entry) => isSame(entry, neighbour));
  return others.toSpliced(isBefore ? at : at + 1, 0, ...whole);
}

/** The list after a character has gone into a folder, or has made one with the character it was dropped onto. */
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

/** The moment as a name, such as "2025-01-02_10-11-12", that no folder has yet. */
export function nameOfNewFolder(arranged: readonly CharFolder[], now = Date.now()): string {
  const name = new Date(now).toISOString().replace('T', '_').replaceAll(':', '-').slice(0, 19);
  return arranged.some(({ path }) => path === name) ? nameOfNewFolder(arranged, now + 1000) : name;
}

/** A "/" would end the name, so one that looks like it takes its place. */
export const folderName = (text: string) => text.trim().replaceAll('/', '\u2215') || 'New Folder';

const renamed = (order: readonly CharacterOrderEntry[], folder: string, start: string) =>
  order.map((entry) => (folderOf(entry) === folder ? { ...entry, id: `${start}${characterIdOf(entry)}` } : entry));

export const renameFolder = (order: readonly CharacterOrderEntry[], folder: string, name: string) =>
  renamed(order, folder, `${name}/`);

/** Its characters stand side by side where it was. */
export const dissolveFolder = (order: readonly CharacterOrderEntry[], folder: string) => renamed(order, folder, '');
