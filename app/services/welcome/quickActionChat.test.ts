import { expect, test } from 'vitest';
import { TRANSLATIONS } from '../../i18n/TRANSLATIONS.ts';
import { CHARACTERS, VEYRA } from '../../models/characters/CHARACTERS.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../models/quickActions.ts';
import { AGENT_TEMPLATES } from '../agents/templates/AGENT_TEMPLATES.ts';
import { createRegexFromString } from '../utils/language.ts';
import { findComingDate } from '../utils/tagger/findComingDate.ts';
import { characterOf, openQuickActionChat } from './quickActionChat.ts';

test('names go into the prompt, and the shared text stays as it is', async () => {
  const action = {
    id: 3,
    title: '',
    prompt: '{{char}}, tell {{user}} about: {{context}}',
    instructions: null,
    characterId: null,
  };
  const { defaultInput } = await openQuickActionChat(action, 'Dear {{user}}, $& {{context}}', VEYRA);
  expect(defaultInput).toBe('Veyra, tell User about: Dear {{user}}, $& {{context}}');
});

test('the prompt of a deleted character goes to the assistant', () => {
  const [other] = CHARACTERS.slice(1);
  const home = { character: other, characters: [...CHARACTERS] };
  const answering = (characterId: string | null) => characterOf({ ...DEFAULT_QUICK_ACTIONS[0], characterId }, home)?.id;
  expect([answering(null), answering('davuz'), answering('custom-9')]).toEqual([other?.id, 'davuz', 'veyra']);
});

test.each(Object.entries(TRANSLATIONS))('in "%s" the agents understand the templates', async (language, load) => {
  const table = await load();
  const [, , remind, search] = DEFAULT_QUICK_ACTIONS.map(({ prompt }) => table[prompt] ?? '');
  const now = new Date(2027, 0, 1, 20);
  expect(findComingDate({ text: remind ?? '', language, now })?.getHours()).toBe(23);
  const triggers = AGENT_TEMPLATES.find(({ id }) => id === 'ddg-websearch')?.triggers ?? [];
  const patterns = triggers.flatMap(({ data }) => (data?.regex ? [createRegexFromString(data.regex)] : []));
  expect(patterns.filter((pattern) => pattern.test(search ?? ''))).toHaveLength(1);
});
