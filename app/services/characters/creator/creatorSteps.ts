import { CHAR_DESCRIPTION_KEYWORDS, PERSONALITY_KEYWORDS, SCENARIO_KEYWORDS } from '../../../models/SDModels.ts';
import type { Persona } from '../../../models/User.ts';
import type { CreatorSavedData } from './CreatorSavedData.ts';

/** What the model writes, one after the other. */
export type CreatorStep = 'description' | 'personality' | 'scenario';

type TextField = Exclude<keyof CreatorSavedData, 'imgUrl' | 'bgImgUrl'>;

interface StepPlan {
  /** What the step fills, what the user gives it, and what it can't do without. */
  text: TextField;
  keywords: TextField;
  needs: TextField;
  /** Of which the dice take some. */
  ideas: string;
  template: string;
}

export const CREATOR_STEPS: Record<CreatorStep, StepPlan> = {
  description: {
    text: 'charDesc',
    keywords: 'charDescKeywords',
    needs: 'charName',
    ideas: CHAR_DESCRIPTION_KEYWORDS,
    template: `Write a short description of a character named "{{char}}". Take inspiration from the following keywords; you don't have to use all of them. Describe only the physical appearance of the character, in one paragraph.

{{keywords}}`,
  },
  personality: {
    text: 'charPersonality',
    keywords: 'charPersonalityKeywords',
    needs: 'charDesc',
    ideas: PERSONALITY_KEYWORDS,
    template: `{{description}}

Write a short description of {{char}}'s personality. Describe only the personality, in one paragraph. Keywords for the personality (you don't have to use all of them): {{keywords}}`,
  },
  scenario: {
    text: 'charScenario',
    keywords: 'charScenarioKeywords',
    needs: 'charPersonality',
    ideas: SCENARIO_KEYWORDS,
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
  const all = ideas.split(',').map((idea) => idea.trim());
  const drawn = new Set<string>();
  while (drawn.size < DRAWN) drawn.add(all[Math.floor(Math.random() * all.length)] ?? '');
  return [...drawn].join(', ');
}
