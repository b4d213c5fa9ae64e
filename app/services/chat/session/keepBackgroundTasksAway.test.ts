import { afterEach, expect, test, vi } from 'vitest';
import '../../../../tests/support/testDevice.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { buildChatScreenParamsFromCharacter } from '../../characters/buildChatScreenParams.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { keepBackgroundTasksAway } from './keepBackgroundTasksAway.ts';
import { SessionCore } from './SessionCore.ts';

const HALF_AN_HOUR = 30 * 60_000;

afterEach(() => vi.useRealTimers());

test('background tasks run after half an hour without activity, until the user is back', async () => {
  const params = await buildChatScreenParamsFromCharacter(VEYRA);
  const core = new SessionCore({ params, onRequest: () => {} });
  const unloadChat = vi.spyOn(core.engine, 'unloadChat');
  const startAgain = vi.spyOn(core.engine, 'startAgain').mockResolvedValue();
  vi.useFakeTimers();
  const end = keepBackgroundTasksAway(core);
  const seen = () => [TaskMgrService.backgroundTasksEnabled, unloadChat.mock.calls.length];

  core.move('engine ready');
  core.move('turn begun');
  vi.advanceTimersByTime(2 * HALF_AN_HOUR);
  expect(seen()).toEqual([false, 0]);
  core.move('turn over');
  vi.advanceTimersByTime(HALF_AN_HOUR - 1);
  core.set({ inputText: 'S' });
  vi.advanceTimersByTime(HALF_AN_HOUR - 1);
  expect(seen()).toEqual([false, 0]);
  vi.advanceTimersByTime(1);
  expect(seen()).toEqual([true, 1]);

  core.set({ inputText: 'So' });
  expect(seen()).toEqual([false, 1]);
  expect(startAgain).toHaveBeenCalledOnce();
  end();
  vi.advanceTimersByTime(2 * HALF_AN_HOUR);
  expect(seen()).toEqual([true, 1]);
});
