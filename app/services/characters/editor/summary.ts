/*
 * Puts the four texts into a temporary card, with creator, source, greetings and tags left empty,
 * and returns the prompt description built from it.
 */
import { buildCharacterDescription } from '../../chat/prompts/promptTexts.ts';
import { createCharacterCard } from '../characterCards.ts';
import type { CharacterValues } from './CharacterEditorState.ts';

type Summarised = Pick<CharacterValues, 'name' | 'description' | 'personality' | 'scenario'>;

/** The description of a character in the prompt. */
export const summarise = (texts: Summarised) =>
  buildCharacterDescription(createCharacterCard({ ...texts, creator: '' }, { greetings: [], tags: [], source: '' }));
