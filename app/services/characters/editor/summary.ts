import { buildCharacterDescription } from '../../chat/prompts/promptTexts.ts';
import { estimateLoadingTimeFromPromptCharCount } from '../../utils/numbers.ts';
import { createCharacterCard } from '../characterCards.ts';
import type { CharacterValues } from './CharacterEditorState.ts';

type Summarised = Pick<CharacterValues, 'name' | 'description' | 'personality' | 'scenario' | 'greetings'>;

/** What the model is told of a character, and how many seconds it takes to read that. */
export function summarise({ greetings, ...texts }: Summarised) {
  const card = createCharacterCard({ ...texts, creator: '' }, { greetings: [], tags: [], source: '' });
  const characterSummary = buildCharacterDescription(card);
  const loadingTimeEstimate = estimateLoadingTimeFromPromptCharCount(characterSummary + (greetings[0] ?? ''), false);
  return { characterSummary, loadingTimeEstimate };
}
