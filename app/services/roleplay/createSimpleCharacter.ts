import type { Character, CharacterType } from '../../models/characters/Character.ts';
import { createCharacterCard } from '../characters/characterCards.ts';

interface Role {
  id: string;
  type: CharacterType;
  name: string;
  description: string;
  imageName?: string;
}

/** Creates a character that has only a name and a description, and is not in the library. */
export const createSimpleCharacter = ({ id, type, name, description, imageName = '' }: Role): Character => ({
  id,
  type,
  imageName,
  backgroundImageName: '',
  chatBackgroundImage: '',
  charCard: createCharacterCard(
    { name, description, personality: '', scenario: '', creator: '' },
    { greetings: [], tags: [] },
  ),
});
