import type { Character } from '../../models/characters/Character.ts';
import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import { estimateLoadingTimeFromPromptCharCount } from '../utils/numbers.ts';

export interface SceneCast {
  /** The scene's own characters play, not those of the library. */
  basicMode: boolean;
  basicCharacters: readonly SceneCharacterInput[];
  participants: readonly Character[];
}

const describe = ({ charCard: { data } }: Character) => `${data.description}. ${data.personality}`;

/** What the model is told of the scene, and how many seconds it takes to read that. */
export function summariseScene({
  basicMode,
  basicCharacters,
  participants,
  description,
}: SceneCast & { description: string }) {
  const characters = basicMode
    ? basicCharacters.map((character) => `${character.name}: ${character.description}`)
    : participants.map(describe);
  const summary = [
    'Character descriptions:',
    '    ',
    ...(characters.length ? characters : ['']),
    '      ',
    description,
    '',
    'The following is a roleplay scene between the characters:',
  ].join('\n');
  return { summary, seconds: estimateLoadingTimeFromPromptCharCount(summary, false) };
}
