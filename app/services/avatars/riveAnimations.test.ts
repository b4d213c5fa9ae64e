/*
 * Creates controllers as the app does and compares the inputs that they send to a recording
 * player. Random numbers and time are both controlled, so pauses and choices can be checked
 * exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createRiveAnimations } from './createRiveAnimations.ts';

/** The calls of a player as "input=value", or only "input" for a fired one. */
let told: string[] = [];
const player = {
  setInputState: (_machine: string, input: string, value: boolean | number) => void told.push(`${input}=${value}`),
  fireState: (_machine: string, input: string) => void told.push(input),
};
/**
 * Returns the inputs sent during creation separately and empties the record, so that `told` then
 * holds only what a test causes.
 */
const figure = (id: string, chatBackgroundAnimatedImage?: string) => {
  const animations = createRiveAnimations({ id, chatBackgroundAnimatedImage }, player, { width: 412, height: 915 });
  if (!animations) throw new Error(`Nobody moves ${id}`);
  const start = told;
  told = [];
  return { animations, start };
};
/**
 * The value stays in force until the next call, also for timers that end later.
 */
const chance = (value: number) => vi.spyOn(Math, 'random').mockReturnValue(value);

beforeEach(() => {
  told = [];
  // Must come before a figure is created, because Veyra's constructor already starts a timer.
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('the sparks of the assistant appear every 5 to 10 seconds, until the view is removed', () => {
  chance(0.9999);
  const { animations, start } = figure('veyra');
  expect(start).toEqual(['talking_state=true']);
  vi.advanceTimersByTime(9999);
  expect(told).toEqual([]);
  // The next pause is drawn when the first timer ends at 10000 ms, so the new number must be set
  // before that last millisecond. It gives the shortest pause, 5000 ms.
  chance(0);
  vi.advanceTimersByTime(1);
  vi.advanceTimersByTime(5000);
  expect(told).toEqual(['Particles', 'Particles']);
  animations.dispose();
  vi.advanceTimersByTime(20_000);
  expect(told).toHaveLength(2);
});

// "approval" and "caring" share the mood "pensive", so only the random number separates 7 from 6.
// Both speak with 4.
test.each([
  ['surprise', 0.31, 2, 8],
  ['joy', 0.3, 7, 9],
  ['love', 0.15, 6, 9],
  ['grief', 0, 1, 5],
  ['neutral', 0.31, 0, 4],
  ['approval', 0.51, 7, 4],
  ['caring', 0.5, 6, 4],
])('for %s and the random number %f, Davuz shows state %i, and speaks with %i', (label, value, shown, speaking) => {
  const { animations } = figure('davuz');
  chance(value);
  animations.receiveMsgSentiment(label);
  animations.startTalking();
  expect(told).toEqual([`state_master=${shown}`, `state_master=${speaking}`]);
});

test('Eleonora smiles, thinks and speaks; her moods are never switched off', () => {
  const { animations, start } = figure('eleonora');
  expect(start).toEqual(['IDLE=true']);
  for (const label of ['joy', 'anger', 'relief']) animations.receiveMsgSentiment(label);
  animations.startTalking();
  animations.stopTalking();
  // Just one of the numbers 0.1 and 0.11 makes her think, as the single last entry shows.
  chance(0.1);
  animations.startThinking();
  chance(0.11);
  animations.startThinking();
  expect(told).toEqual([
    'SMILE=true',
    'INTERESTING=true',
    'IDLE=true',
    'INTERESTING=false',
    'TALKING=true',
    'TALKING=false',
    'IDLE=true',
    'INTERESTING=true',
  ]);
});

test("a user's animation with these inputs looks away for two seconds, and stops after `dispose`", () => {
  const { animations } = figure('veyra', 'my_zavazuz.riv');
  // The limits are exclusive: 0.09 is below 0.1 and looks left, 0.1 itself looks right, 0.3 looks
  // up, and 0.5 selects nothing. Four calls therefore give three inputs.
  for (const value of [0.09, 0.1, 0.3, 0.5]) {
    chance(value);
    animations.startThinking();
  }
  expect(told).toEqual(['THINKING LEFT=true', 'THINKING RIGHT=true', 'THINKING UP=true']);
  vi.advanceTimersByTime(2000);
  expect(told.slice(3)).toEqual(['THINKING LEFT=false', 'THINKING RIGHT=false', 'THINKING UP=false']);
  chance(0);
  animations.startThinking();
  animations.dispose();
  vi.advanceTimersByTime(2000);
  // `dispose` cleared the timer that would have reset the input, so it stays on.
  expect(told.at(-1)).toBe('THINKING LEFT=true');
});

test('an unknown animation has no controller', () => {
  const size = { width: 1, height: 1 };
  // Neither the file name nor the id is known, so both ways to a controller fail.
  expect(createRiveAnimations({ id: 'custom-1', chatBackgroundAnimatedImage: 'other.riv' }, player, size)).toBeNull();
});
