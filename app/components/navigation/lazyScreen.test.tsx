/*
 * Lets the code of a screen fail to load, inside an error boundary and Suspense, and counts the
 * loads and the reported failures.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Suspense } from 'react';
import { expect, test, vi } from 'vitest';
import { ErrorBoundary } from '../layout/ErrorBoundary.tsx';
import { lazyScreen } from './lazyScreen.tsx';

const LOAD_MS = 10;
const pass = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('a screen whose code cannot be loaded fails once, and is loaded again when the user tries again', async () => {
  const lost = new Error('Failed to fetch dynamically imported module');
  const load = vi.fn(async (): Promise<{ default: () => string }> => {
    await pass(LOAD_MS);
    throw lost;
  });
  const onFailure = vi.fn();
  const Screen = lazyScreen(load);
  // The first load. Its failure isn't kept, so rendering the screen starts a second one.
  await expect(Screen.preload()).rejects.toBe(lost);
  const retryButton = (retry: () => void) => <button type="button" aria-label="Try again" onClick={retry} />;
  const place = (
    <ErrorBoundary onFailure={onFailure} fallback={retryButton}>
      <Suspense fallback="Loading">
        <Screen />
      </Suspense>
    </ErrorBoundary>
  );
  await act(async () => render(place));
  await act(() => pass(10 * LOAD_MS));
  // Each wait has room for about ten loads, so a screen that loaded again after each failure would
  // show up in the counts below.
  await act(() => pass(10 * LOAD_MS));
  expect(onFailure).toHaveBeenCalledExactlyOnceWith(lost);
  expect(load).toHaveBeenCalledTimes(2);

  // Replaces the failing load, so the third one, started by the click, succeeds.
  load.mockResolvedValue({ default: () => 'Here it is' });
  await act(async () => fireEvent.click(screen.getByLabelText('Try again')));
  screen.getByText('Here it is');
  expect(load).toHaveBeenCalledTimes(3);
});
