/*
 * Tests the sheet at three levels: the choice of a stop as a plain function, the component with
 * its `onClose`, and `SheetMotion` alone when the stops change on the way. Timers are fake, so
 * animations advance only when a test lets time pass.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Animated, Text } from 'react-native';
import AnimatedImplementation from 'react-native-web/dist/vendor/react-native/Animated/AnimatedImplementation.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BottomSheet } from './BottomSheet.tsx';
import { nearestStop, SheetMotion } from './sheetMotion.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Long enough for a movement to end; `act` lets React render what follows from it.
 */
const settle = () => act(() => vi.advanceTimersByTimeAsync(3000));
const sheet = (visible: boolean, onClose: () => void) => (
  <BottomSheet title="Actions" visible={visible} snapPoints={[0.5, 0.8]} onClose={onClose}>
    <Text>Content</Text>
  </BottomSheet>
);

test.each([
  [450, 1],
  [600, 2],
  [100, 0],
  [-50, 0],
  [2000, 2],
])('a sheet that is released at %i moves to the nearest stop', (aim, stop) => {
  // For example, 600 is 100 away from 700 but 200 from 400, so it goes to stop 2. Values beyond
  // either end go to the outermost stop.
  expect(nearestStop([0, 400, 700], aim)).toBe(stop);
});

test('`onClose` is called once if the user closes the sheet, but not if the screen closes it', async () => {
  const onClose = vi.fn();
  const { rerender } = render(sheet(true, onClose));
  await settle();
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  await settle();
  expect(onClose).toHaveBeenCalledOnce();

  // The user's closing left `visible` true, so it must become false once before true can open the
  // sheet again.
  rerender(sheet(false, onClose));
  rerender(sheet(true, onClose));
  await settle();
  expect(screen.getByText('Content')).toBeTruthy();
  rerender(sheet(false, onClose));
  await settle();
  expect(screen.queryByText('Content')).toBeNull();
  expect(onClose).toHaveBeenCalledOnce();
});

test.each([1, 0])('a sheet on its way to stop %i arrives there if the window is resized meanwhile', async (stop) => {
  // In tests, react-native's animations end at once.
  vi.spyOn(Animated, 'spring').mockImplementation(AnimatedImplementation.spring as never);
  const onSettled = vi.fn();
  const motion = new SheetMotion(onSettled);
  motion.measure([0, 400]);
  // Starts from the other stop, so that there is a way to travel.
  motion.settle(1 - stop);
  await settle();
  motion.settle(stop);
  await vi.advanceTimersByTimeAsync(50);
  // After 50 ms the sheet is still moving, and its open stop shifts from 400 to 600.
  motion.measure([0, 600]);
  await settle();
  expect(onSettled).toHaveBeenLastCalledWith(stop);
});
