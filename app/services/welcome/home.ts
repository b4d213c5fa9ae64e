import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { CHARACTERS, VEYRA } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getDefaultCharacter, readLibrary } from '../characters/getAllCharacters.ts';

export interface Home {
  /** Undefined until it is known. */
  isProfileEdited?: boolean;
  /** The default character. */
  character?: Character;
  /** To find characters by their id, without hidden ones. */
  characters: Character[];
}

/** Data of the home screen, which stays between visits. */
export const home = createStore<Home>(() => ({ characters: [...CHARACTERS] }));

/** The parts are independent. After a failure the earlier data stays. */
export async function refreshHome(): Promise<void> {
  await Promise.all([readProfile(), readCharacters()]);
}

async function readProfile(): Promise<void> {
  const known = home.getState().isProfileEdited ?? false;
  const isProfileEdited = await phone.store.get('edited-profile').then((text) => text !== null, keep(known));
  home.setState({ isProfileEdited });
}

async function readCharacters(): Promise<void> {
  const known = home.getState();
  const library = readLibrary();
  const [character, characters] = await Promise.all([
    getDefaultCharacter(library).catch(keep(known.character ?? VEYRA)),
    library.then(({ visible }) => visible, keep(known.characters)),
  ]);
  home.setState({ character, characters });
}

const keep =
  <Known>(known: Known) =>
  (error: unknown) => {
    console.error('The home screen could not be refreshed:', error);
    return known;
  };
