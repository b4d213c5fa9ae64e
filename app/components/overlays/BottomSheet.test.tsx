import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BottomSheet } from './BottomSheet.tsx';
import { nearestStop } from './sheetMotion.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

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
])('a sheet let go on its way to %i stops at the nearest stop', (aim, stop) => {
  expect(nearestStop([0, 400, 700], aim)).toBe(stop);
});

test('the sheet says once that the user closed it, and nothing when its screen did', async () => {
  const onClose = vi.fn();
  const { rerender } = render(sheet(true, onClose));
  await settle();
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  await settle();
  expect(onClose).toHaveBeenCalledOnce();

  rerender(sheet(false, onClose));
  rerender(sheet(true, onClose));
  await settle();
  expect(screen.getByText('Content')).toBeTruthy();
  rerender(sheet(false, onClose));
  await settle();
  expect(screen.queryByText('Content')).toBeNull();
  expect(onClose).toHaveBeenCalledOnce();
});
