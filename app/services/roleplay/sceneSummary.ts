import type { Character } from '../../models/characters/Character.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';

export interface SceneCast {
  /** The scene has its own characters instead of those of the library. */
  basicMode: boolean;
  basicCharacters: readonly SceneCharacterInput[];
  participants: readonly Character[];
}

/** The characters that pictures of the scene may show. */
export const describedCharacters = ({ basicMode, basicCharacters, participants }: SceneCast): Described[] =>
  basicMode
    ? basicCharacters.map(({ name, description }) => ({ name, description: `${name}, ${description}` }))
    : participants.map(({ charCard }) => charCard.data);

const describe = ({ charCard: { data } }: Character) => `${data.description}. ${data.personality}`;

/** The description of the scene in the prompt. */
export function summariseScene({
  basicMode,
  basicCharacters,
  participants,
  description,
}: SceneCast & { description: string }): string {
  const characters = basicMode
    ? basicCharacters.map((character) => `${character.name}: ${character.description}`)
    : participants.map(describe);
  return [
    'Character descriptions:',
    '    ',
    ...(characters.length ? characters : ['']),
    '      ',
    description,
    '',
    'The following is a roleplay scene between the characters:',
  ].join('\n');
}
