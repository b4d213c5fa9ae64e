import type { Character } from '../../models/characters/Character.ts';
import type { DrawerEntry } from './DrawerEntry.ts';

const MOST = 10;

/** Characters of the latest chats, then others. */
export function recentCharacters(entries: DrawerEntry[], characters: Character[]): Character[] {
  const known = new Map(characters.map((character) => [character.id, character]));
  const recent = entries.flatMap(({ characterId }) => known.get(characterId ?? '') ?? []);
  return [...new Set([...recent, ...characters])].slice(0, MOST);
}
