import { expect, test, vi } from 'vitest';
import { makeStartFolders } from '../startup/storageFolders.ts';
import { TaskMgrService } from './TaskMgrService.ts';
import { TaskOverview } from './TaskOverview.ts';

test('after a run that began while the screen was loading, nothing is refreshed any more', async () => {
  await makeStartFolders();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  let finish = () => {};
  vi.spyOn(TaskMgrService, 'executeTask').mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  const overview = new TaskOverview();
  const opened = overview.open();
  const executed = overview.execute('one.json');
  await vi.waitFor(() => expect(overview.state.getState().loading).toBe(false));
  finish();
  await Promise.all([opened, executed]);
  expect(overview.state.getState().isBusy).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});
