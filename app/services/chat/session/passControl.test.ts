/*
 * Reports three cards in turn through the status callback, with a bare state object in place of a
 * session, and checks which of them remain.
 */
import { expect, test } from 'vitest';
import type { InterimResult } from '../context/contextSources.ts';
import { onAgentStatusCallback } from './passControl.ts';
import type { SessionCore } from './SessionCore.ts';

test('that an alarm was not set is no longer shown beside the one that was set afterwards', () => {
  const state = { toolStatuses: {}, interimResults: [] as InterimResult[] };
  const core = { state, set: (changes: object) => Object.assign(state, changes) } as unknown as SessionCore;
  const show = (items: InterimResult[]) => onAgentStatusCallback(core)('', null, items);
  const [alarm, note] = ['tools/alarm.webp', 'tools/note.webp'].map((icon) => ({
    title: icon,
    snippet: "It wasn't done.",
    icon,
  })) as [InterimResult, InterimResult];
  // It differs from `alarm` in its text and has a link where `alarm` has none, so `isSame` can't
  // match the two: the old card goes because `isSettled` says so. The note stays, behind the newer
  // card.
  const set = { ...alarm, snippet: 'Tue 7:00 AM', link: 'veyra://alarm/1/1' };
  for (const card of [alarm, note, set]) show([card]);
  expect(state.interimResults).toEqual([set, note]);
});
