/*
 * Runs headless tasks when the phone delivers a `headless` entry, looking up the provider by name
 * at that moment. A delivery joins the run stored under its request id, and the request is
 * reported as finished only after that run has succeeded.
 */
import type { TaskProvider } from 'react-native';
import { AppRegistry as Web } from 'react-native-web';
import { phone } from '../../ports/phone.ts';

/** Background tasks by name. */
const tasks = new Map<string, TaskProvider>();
/** By the id of their request, because a new connection delivers unfinished requests again. */
const runs = new Map<string, Promise<void>>();

export const AppRegistry = Object.assign(Web, {
  registerHeadlessTask(key: string, provider: TaskProvider) {
    // Only the first registration subscribes. A second subscription would handle each entry twice.
    if (!tasks.size && 'entries' in phone) {
      phone.entries.on('headless', async ({ id, task, data }) => {
        const run = runs.get(id) ?? AppRegistry.startHeadlessTask(0, task, data);
        runs.set(id, run);
        // A failed run is forgotten, so the next delivery starts the task afresh. A successful one
        // stays and isn't repeated.
        run.catch(() => runs.delete(id));
        await run
          .then(() => phone.entries.finishHeadless(id))
          .catch((error) => console.error(`"${task}" will be tried again when Veyra opens:`, error));
      });
    }
    tasks.set(key, provider);
  },
  async startHeadlessTask(_id: number, key: string, data: unknown) {
    const provider = tasks.get(key);
    if (!provider) throw new Error(`No headless task is registered as "${key}"`);
    await provider()(data);
  },
});
