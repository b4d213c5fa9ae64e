import { renderHook } from '@testing-library/react';
import { AccessibilityInfo } from 'react-native';
import { expect, test, vi } from 'vitest';
import { useAnnouncedSteps } from './useAnnouncedSteps.ts';
import { useAnnouncement } from './useAnnouncement.ts';

test.each([
  ['once when it comes true', [false, true, true], 1],
  ['not when it was so before', [true, true], 0],
  ['not when nobody knew before', [undefined, true], 0],
])('a text is announced %s', (_, states, times) => {
  const said = vi.spyOn(AccessibilityInfo, 'announceForAccessibility').mockClear();
  const { rerender } = renderHook((isTrue: boolean | undefined) => useAnnouncement(isTrue, 'Installed'), {
    initialProps: states[0],
  });
  for (const state of states) rerender(state);
  expect(said).toHaveBeenCalledTimes(times);
});

test('of a long task each step is announced, not each number', () => {
  const said = vi.spyOn(AccessibilityInfo, 'announceForAccessibility').mockClear();
  const { rerender } = renderHook(useAnnouncedSteps, { initialProps: null as string | null });
  for (const status of ['Reading... 1/90', 'Reading... 2/90', 'Reading... 10/90', 'Zipping 8%', 'Zipping 9%', null]) {
    rerender(status);
  }
  expect(said.mock.calls).toEqual([['Reading...'], ['Zipping']]);
});
