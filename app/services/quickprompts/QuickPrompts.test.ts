/*
 * Tests the quick prompt editor against the database, with only the alerts replaced. The tests
 * build on each other: the action stored by the first one is the single action that the second and
 * the fourth expect, so their order matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../models/quickActions.ts';
import { Database } from '../database/Database.ts';
import { QuickPrompts, shortenPrompt } from './QuickPrompts.ts';

/**
 * 0 cancels a question. A test that wants to accept one queues a 1 for it.
 */
const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
let prompts: QuickPrompts;
const now = () => prompts.state.getState();
const stored = async () => (await Database.getInstance()).getAllQuickActions();

beforeEach(async () => {
  alerts.mockClear();
  prompts = new QuickPrompts();
  await prompts.load();
});

test('an edited template is stored once, as a new action with the default character', async () => {
  // Needs no await: `edit` sets the edited action before its first await, so `change` already
  // finds it.
  prompts.edit(DEFAULT_QUICK_ACTIONS[1]);
  prompts.change({ title: '', instructions: '' });
  // The second call starts while the first is still writing and must be ignored, or there would be
  // two rows.
  await Promise.all([prompts.saveQuickAction(), prompts.saveQuickAction()]);
  const action = { ...DEFAULT_QUICK_ACTIONS[1], id: 1, title: '', characterId: 'veyra' };
  expect(await stored()).toEqual([action]);
  expect(now()).toMatchObject({ actions: [action], edited: null });
});

test('unsaved text is offered for the same action; an empty action is not stored', async () => {
  alerts.mockResolvedValueOnce(1);
  await prompts.edit();
  await prompts.saveQuickAction();
  expect(now()).toMatchObject({ actions: await stored(), edited: null });
  // This is the action of the first test; the empty one added nothing.
  expect(now().actions).toHaveLength(1);

  await prompts.edit();
  prompts.change({ prompt: 'Sing it' });
  prompts.closeEditor();
  // Each action has its own draft key, so the text left for the new action must not appear here.
  await prompts.edit(DEFAULT_QUICK_ACTIONS[0]);
  expect(now().edited?.prompt).toBe(DEFAULT_QUICK_ACTIONS[0]?.prompt);
  await prompts.edit();
  expect(now().edited?.prompt).toBe('Sing it');
  prompts.closeEditor();
});

test('unsaved text of an earlier version, which had one key for all, is offered for its action, once', async () => {
  alerts.mockResolvedValueOnce(1);
  const [original = expect.fail()] = DEFAULT_QUICK_ACTIONS;
  // The draft also holds the action as it was before editing, which is how its owner is
  // recognised.
  await phone.store.set('unsaved_quick_prompt', JSON.stringify({ original, edited: { ...original, prompt: 'Hum' } }));
  await prompts.edit(DEFAULT_QUICK_ACTIONS[1]);
  expect(alerts).not.toHaveBeenCalled();
  await prompts.edit(original);
  expect(now().edited?.prompt).toBe('Hum');
  // Now it is dropped.
  for (let visit = 0; visit < 2; visit++) await prompts.edit(original);
  expect(now().edited?.prompt).toBe(original.prompt);
  // The first question was accepted and the second declined with the default 0; the last visit had
  // nothing left to offer.
  expect(alerts).toHaveBeenCalledTimes(2);
});

test('if storing or deleting fails, the action stays unchanged and the editor open', async () => {
  const [action] = now().actions;
  prompts.edit(action);
  prompts.change({ title: 'New' });
  const database = await Database.getInstance();
  // Fails only once, so that later calls reach the real database.
  vi.spyOn(database, 'updateQuickAction').mockRejectedValueOnce(new Error('Disk full'));
  await prompts.saveQuickAction();
  vi.spyOn(database, 'deleteQuickActionById').mockRejectedValueOnce(new Error('Disk full'));
  // The first deletion is cancelled, the second one fails.
  await prompts.deleteQuickAction();
  alerts.mockResolvedValueOnce(1);
  await prompts.deleteQuickAction();
  expect(alerts.mock.calls.map(([title]) => title)).toEqual([
    'Error saving quick prompt',
    'Delete Quick Prompt',
    'Delete Quick Prompt',
    'Error deleting quick prompt',
  ]);
  expect(now()).toMatchObject({ actions: [action], edited: { title: 'New' } });
  // This deletion gets through only because the failed one has released the busy flag.
  alerts.mockResolvedValueOnce(1);
  await prompts.deleteQuickAction();
  expect([now().actions, await stored()]).toEqual([[], []]);
});

test('the short prompt has no placeholder and at most 100 characters', () => {
  expect(shortenPrompt('{{context}}\n\nFirst line\nsecond')).toBe('First line\nsecond');
  // The 60 lines are 119 characters after trimming. The first 100 remain, with spaces for line
  // breaks, and the dots are added to them. The uncut text above keeps its line break.
  expect(shortenPrompt(`{{context}}${'a\n'.repeat(60)}`)).toBe(`${'a '.repeat(50)}...`);
});
