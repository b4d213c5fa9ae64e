/*
 * Checks the texts of a scene and returns the first error as a message, or null if there is none.
 * The scene's name and description are checked alone, but a character is also compared with the
 * others of its scene. Only the character messages are translated here, because the name is put
 * before some of them.
 */
import { t } from '../../i18n/translation.ts';
import type { SceneCharacterInput } from '../database/RoleplaySceneTable.ts';
import { isVisible, writtenLength } from '../utils/text.ts';

const MIN_NAME_LENGTH = 3;
const MAX_NAME_LENGTH = 15;
const MIN_SCENE_LENGTH = 10;
const MIN_CHARACTER_LENGTH = 3;
export const MIN_CHARACTERS = 2;

/**
 * Text that is long enough but shows nothing counts as too short.
 */
const isTooShort = (text: string, length: number) => writtenLength(text) < length || !isVisible(text);

/** The error in a scene's name, or null. */
export function sceneNameProblem(name: string): string | null {
  if (isTooShort(name, MIN_NAME_LENGTH)) return 'Scene name must be at least 3 characters';
  return name.length > MAX_NAME_LENGTH ? 'Scene name must be at less than 15 characters' : null;
}

export const sceneDescriptionProblem = (description: string): string | null =>
  isTooShort(description, MIN_SCENE_LENGTH) ? 'Scene description must be at least 10 characters' : null;

/** An error in one of the scene's own characters, or null. */
export function characterProblem(character: SceneCharacterInput, all: readonly SceneCharacterInput[]): string | null {
  const { name, description } = character;
  const own = (problem: string) => `${name}: ${t(problem)}`;
  if (isTooShort(description ?? '', MIN_CHARACTER_LENGTH)) return own('description must be at least 3 characters');
  if (isTooShort(name, MIN_NAME_LENGTH)) return own('name must be at least 3 characters');
  if (name.length > MAX_NAME_LENGTH) return own('name must be at less than 15 characters');
  // Compares by identity, so the character must be the very object in the list. A copy would meet
  // its own name there and be reported as a duplicate.
  if (all.some((other) => other !== character && other.name === name)) return t('Character name must be unique');
  if (name.toLocaleLowerCase() !== 'user') return null;
  return t('Character cannot be named "User". Please go to your profile and change your name.');
}
