/*
 * Runs the figure on fake timers with a mocked focus flag. Sparks are extra elements, so counting
 * the elements shows whether a burst has taken place.
 */
import { act, render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { AssistantFigure } from './AssistantFigure.tsx';

const home = vi.hoisted(() => ({ isFocused: false }));
vi.mock('@react-navigation/native', () => ({ useIsFocused: () => home.isFocused }));

test('the sparks rest while another screen covers the home screen', () => {
  vi.useFakeTimers();
  const { container, rerender } = render(<AssistantFigure />);
  const countElements = () => container.querySelectorAll('*').length;
  const calm = countElements();
  // A minute is six times the longest wait, so a running timer would surely have fired.
  act(() => vi.advanceTimersByTime(60_000));
  expect(countElements()).toBe(calm);

  home.isFocused = true;
  // Changing the flag alone renders nothing; this makes the component read it again.
  rerender(<AssistantFigure />);
  act(() => vi.advanceTimersByTime(60_000));
  expect(countElements()).toBeGreaterThan(calm);
  vi.useRealTimers();
});
