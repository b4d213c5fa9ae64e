import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import { isVisible, writtenLength } from '../utils/text.ts';

type Translate = (text: string) => string;

const SHORTEST_NAME = 3;
const LONGEST_NAME = 15;
const SHORTEST_SCENE = 10;
const SHORTEST_CHARACTER = 3;
export const FEWEST_CHARACTERS = 2;

const isTooShort = (text: string, length: number) => writtenLength(text) < length || !isVisible(text);

/** What is wrong with a scene's name, or null. */
export function sceneNameProblem(name: string): string | null {
  if (isTooShort(name, SHORTEST_NAME)) return 'Scene name must be at least 3 characters';
  return name.length > LONGEST_NAME ? 'Scene name must be at less than 15 characters' : null;
}

export const sceneDescriptionProblem = (description: string): string | null =>
  isTooShort(description, SHORTEST_SCENE) ? 'Scene description must be at least 10 characters' : null;

/** The last thing that is wrong with one of the scene's own characters, or null. */
export function characterProblem(
  character: SceneCharacterInput,
  all: readonly SceneCharacterInput[],
  t: Translate,
): string | null {
  const { name, description } = character;
  const own = (problem: string) => `${name}: ${t(problem)}`;
  if (isTooShort(description ?? '', SHORTEST_CHARACTER)) return own('description must be at least 3 characters');
  if (isTooShort(name, SHORTEST_NAME)) return own('name must be at least 3 characters');
  if (name.length > LONGEST_NAME) return own('name must be at less than 15 characters');
  if (all.some((other) => other !== character && other.name === name)) return t('Character name must be unique');
  if (name.toLocaleLowerCase() !== 'user') return null;
  return t('Character cannot be named "User". Please go to your profile and change your name.');
}
