import { CHAR_DESCRIPTION_KEYWORDS, PERSONALITY_KEYWORDS, SCENARIO_KEYWORDS } from '../../../models/SDModels.ts';
import type { Persona } from '../../../models/User.ts';
import type { CreatorSavedData } from './CreatorSavedData.ts';

/** What the model writes, one after the other. */
export type CreatorStep = 'description' | 'personality' | 'scenario';

type TextField = Exclude<keyof CreatorSavedData, 'imgUrl' | 'bgImgUrl' | 'mark'>;

interface StepPlan {
  /** What the step fills, what the user gives it, and what it can't do without. */
  text: TextField;
  keywords: TextField;
  needs: TextField;
  /** Of which the dice take some. */
  ideas: string;
  template: string;
}

const ideasIn = (list: string) => list.split(',').map((idea) => idea.trim());
/** Each list ends with sensual words, from this one on. The dice leave them out: whom they describe may be a child. */
const before = (first: string, list: string) => ideasIn(list).slice(0, ideasIn(list).indexOf(first)).join(', ');
const LOOKS = before('voluptuous', CHAR_DESCRIPTION_KEYWORDS);
const TEMPERS = before('passionate', PERSONALITY_KEYWORDS);
export const PLACES = before('bedroom', SCENARIO_KEYWORDS);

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
    ideas: TEMPERS,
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

const DRAWN = 7;

/** So many different ones, in the order drawn. */
export function drawKeywords(ideas: string): string {
  const all = ideasIn(ideas);
  const drawn = new Set<string>();
  while (drawn.size < DRAWN) drawn.add(all[Math.floor(Math.random() * all.length)] ?? '');
  return [...drawn].join(', ');
}
