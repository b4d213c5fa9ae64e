/*
 * Wording for the three steps of the character creator, kept apart from the components that show
 * it. The strings are plain English and are passed to t where they are rendered. The step's field
 * and its sheet share an entry, so a change can show up in both.
 */
import type { CreatorStep } from '../../../services/characters/creator/creatorSteps.ts';

interface StepTexts {
  /**
   * Used as the heading and the accessible label of the field on the screen, and as the title of
   * the sheet.
   */
  title: string;
  placeholder: string;
  note: string;
  /** Label in the sheet to generate the text. */
  keywords: string;
  /**
   * Hint below the keywords, telling what the model is given besides them.
   */
  explanation: string;
  /**
   * Shared by the button that opens the sheet and the button in it that starts writing.
   */
  button: string;
  /** Shown while a required text is missing. */
  missing: string;
}

/**
 * The Record type makes the compiler demand an entry for each CreatorStep, so a new step can't be
 * left without texts. The missing messages form a chain: name, description, personality, scenario.
 */
export const STEP_TEXTS: Record<CreatorStep, StepTexts> = {
  description: {
    title: 'Generate Description',
    placeholder: 'Tap the generate button on the right to use AI to generate a character description.',
    note: 'Generated description - you can edit this if you want to.',
    keywords: 'Character Description Keywords',
    explanation:
      'Your LLM will use these keywords to generate a character description for you. (Not recommended to leave this blank, as this is the source of randomness that gives the generated characters some variety.)',
    button: 'Generate Character Description',
    missing: 'You need a character name before you can generate a description.',
  },
  personality: {
    title: 'Generate Personality (optional)',
    placeholder: 'Tap the generate button on the right to use AI to generate a character personality.',
    note: 'You can edit this if you want to.',
    keywords: 'Character Personality',
    explanation:
      'Your LLM will use these keywords + the generated description to generate a character personality for you.',
    button: 'Generate Character Personality',
    missing: 'You need to generate character description first',
  },
  scenario: {
    title: 'Generate Scenario (optional)',
    placeholder: 'Tap the generate button on the right to use AI to generate a scenario.',
    note: 'You can edit this if you want to.',
    keywords: 'Character Scenario',
    explanation: 'Your LLM will use these keywords + the generated personality to generate a scenario for you.',
    button: 'Generate Character Scenario',
    missing: 'You need to generate character personality first',
  },
};
