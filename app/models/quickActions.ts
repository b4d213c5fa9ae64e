import type { QuickAction } from '../services/database/QuickActionTable.ts';

const template = (title: string, request: string): QuickAction => ({
  id: 0,
  title,
  prompt: `{{context}}\n\n${request}`,
  instructions: null,
  characterId: null,
});

/** Always there, never stored. Other code relies on their order: summarise, explain, remind, search. */
export const DEFAULT_QUICK_ACTIONS = [
  template('Summarise text', 'Please summarise the text above concisely.'),
  template('Explain this', 'Please explain the above in simple terms.'),
  template('Remind me', 'Please remind me about this in a few hours.'),
  template('Search the web', 'Please search the web for more information on this topic.'),
] as const;

/** Inserts a text at the prompt's "{{context}}", or before the prompt if it has none. */
export const withContext = (prompt: string, text: string): string =>
  prompt.includes('{{context}}')
    ? prompt.replace('{{context}}', () => text)
    : [text, prompt].filter(Boolean).join('\n\n');
