import { CHAR_DESCRIPTION_KEYWORDS, PERSONALITY_KEYWORDS, SCENARIO_KEYWORDS } from '../../../models/SDModels.ts';
import type { Persona } from '../../../models/User.ts';
import type { CreatorSavedData } from './CreatorSavedData.ts';

/** The texts that the model writes, in this order. */
export type CreatorStep = 'description' | 'personality' | 'scenario';

type TextField = Exclude<keyof CreatorSavedData, 'imgUrl' | 'bgImgUrl' | 'mark'>;

interface StepPlan {
  /** Fields with the generated text, its keywords, and the text that must exist before. */
  text: TextField;
  keywords: TextField;
  needs: TextField;
  /** All keywords from which random ones are picked. */
  ideas: string;
  template: string;
}

const ideasIn = (list: string) => list.split(',').map((idea) => idea.trim());
/** The keywords before `first`. The later ones are sensual, and must not be picked for characters who may be minors. */
const wordsBefore = (first: string, list: string) => ideasIn(list).slice(0, ideasIn(list).indexOf(first)).join(', ');
const LOOKS = wordsBefore('voluptuous', CHAR_DESCRIPTION_KEYWORDS);
const PERSONALITIES = wordsBefore('passionate', PERSONALITY_KEYWORDS);
export const PLACES = wordsBefore('bedroom', SCENARIO_KEYWORDS);

export const CREATOR_STEPS: Record<CreatorStep, StepPlan> = {
  description: {
    text: 'charDesc',
    keywords: 'charDescKeywords',
    needs: 'charName',
    ideas: LOOKS,
    template: `Write a short description of a character named "{{char}}". Take inspiration from the following keywords; you don't have to use all of them. Describe only the physical appearance of the character, in one paragraph.

{{keywords}}`,
  },
  personality: {
    text: 'charPersonality',
    keywords: 'charPersonalityKeywords',
    needs: 'charDesc',
    ideas: PERSONALITIES,
    template: `{{description}}

Write a short description of {{char}}'s personality. Describe only the personality, in one paragraph. Keywords for the personality (you don't have to use all of them): {{keywords}}`,
  },
  scenario: {
    text: 'charScenario',
    keywords: 'charScenarioKeywords',
    needs: 'charPersonality',
    ideas: PLACES,
    template: `Write the beginning of an engaging roleplay scenario between {{char}} and {{user}}, based on the following information.
Information about {{user}}: {{user_info}}
Personality of {{char}}: {{personality}}

Keywords for the scenario (you don't have to use all of them): {{keywords}}

Write a short paragraph that sets the scene for an interaction between {{user}} and {{char}}.`,
  },
};

export function fillTemplate(step: CreatorStep, template: string, data: CreatorSavedData, persona: Persona): string {
  const values: [placeholder: string, value: string][] = [
    ['{{keywords}}', data[CREATOR_STEPS[step].keywords]],
    ['{{char}}', data.charName],
  ];
  if (step === 'personality') values.push(['{{description}}', data.charDesc]);
  if (step === 'scenario') {
    values.push(['{{user}}', persona.name], ['{{user_info}}', persona.desc], ['{{personality}}', data.charPersonality]);
  }
  return values.reduce((text, [placeholder, value]) => text.replaceAll(placeholder, () => value), template);
}

const KEYWORD_COUNT = 7;

/** Several different keywords from the list. */
export function pickRandomKeywords(ideas: string): string {
  const all = ideasIn(ideas);
  const picked = new Set<string>();
  while (picked.size < KEYWORD_COUNT) picked.add(all[Math.floor(Math.random() * all.length)] ?? '');
  return [...picked].join(', ');
}
