import type { Character, CharacterType } from '../../models/characters/Character.ts';
import { createCharacterCard } from '../characters/characterCards.ts';

interface Role {
  id: string;
  type: CharacterType;
  name: string;
  description: string;
  imageName?: string;
}

/** Somebody who plays a part and is nothing beside it: no library has him. */
export const plainCharacter = ({ id, type, name, description, imageName = '' }: Role): Character => ({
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
