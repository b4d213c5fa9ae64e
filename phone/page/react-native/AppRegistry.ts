import type { TaskProvider } from 'react-native';
import { AppRegistry as Web } from 'react-native-web';
import { phone } from '../../ports/phone.ts';

/** Background tasks by name. */
const tasks = new Map<string, TaskProvider>();

export const AppRegistry = Object.assign(Web, {
  registerHeadlessTask(key: string, provider: TaskProvider) {
    if (!tasks.size && 'entries' in phone) {
      phone.entries.on('headless', ({ task, data }) => {
        AppRegistry.startHeadlessTask(0, task, data).catch((error) => console.error(`"${task}" failed:`, error));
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
