import type { QuickAction } from '../services/database/QuickActionTable.ts';

const template = (title: string, request: string): QuickAction => ({
  id: 0,
  title,
  prompt: `{{context}}\n\n${request}`,
  instructions: null,
  characterId: null,
});

/** Always offered, never stored. Their order is relied on: summarise, explain, remind, search. */
export const DEFAULT_QUICK_ACTIONS = [
  template('Summarise text', 'Please summarise the text above concisely.'),
  template('Explain this', 'Please explain the above in simple terms.'),
  template('Remind me', 'Please remind me about this in a few hours.'),
  template('Search the web', 'Please search the web for more information on this topic.'),
] as const;

/** The prompt with a text at its mark. Without one the text stays in front. */
export const withContext = (prompt: string, text: string): string =>
  prompt.includes('{{context}}')
    ? prompt.replace('{{context}}', () => text)
    : [text, prompt].filter(Boolean).join('\n\n');
