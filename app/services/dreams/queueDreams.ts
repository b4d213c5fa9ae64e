import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { findJobEngine } from '../tasks/findJobEngine.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { DREAM_PROACTIVE_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { messageOf } from '../utils/errors.ts';
import { sleep } from '../utils/values.ts';
import { findAuthor } from './dreamTasks.ts';
import { writeDream } from './writeDream.ts';

/** Lets the page draw between two steps. */
const DRAW_DELAY_MS = 100;

/** Queues a task for each allowed character without a finished, waiting or unread message. */
export async function queueDreams(
  allowed: Map<string, Character>,
  executeNow: boolean,
  progress?: Progress,
): Promise<void> {
  const busy = await findBusyWriters();
  const { length: total } = await UserSettingsService.getSetting(
    UserSettingKey.PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING,
  );
  let queued = 0;
  for (const character of allowed.values()) {
    if (busy.has(character.id)) continue;
    const task = await writeDream(character).catch((error) => {
      console.error(`${character.id} could not write:`, messageOf(error));
      return undefined;
    });
    if (!task) continue;
    await dropPending(character.id);
    queued++;
    await report(progress, `${t('Generating dreams...')}${queued}/${total}`);
    await TaskMgrService.queueTask(task, executeNow);
  }
}

/** Characters with a finished, waiting or unread message. */
async function findBusyWriters(): Promise<Set<string | null>> {
  const finished = await TaskMgrService.getCompletedTaskIds(DREAM_PROACTIVE_TASK_ID_PREFIX);
  const owners = await Promise.all(finished.map(findAuthor));
  const writers = await (await Database.getInstance()).findUnreadWriters();
  return new Set([...owners.map(({ characterId }) => characterId), ...writers]);
}

/** Removes failed tasks that can't be retried, because the chat or the model on this device is missing. */
export async function forgetImpossibleDreams(): Promise<void> {
  for (const id of await TaskMgrService.getFailedTaskIds(DREAM_PROACTIVE_TASK_ID_PREFIX)) {
    const { characterId } = await findAuthor(id);
    if (!characterId || !(await findJobEngine(characterId))) await TaskMgrService.forgetFailure(id);
  }
}

/** A pending task is replaced by the new one. */
async function dropPending(characterId: string): Promise<void> {
  for (const id of await TaskMgrService.getPendingTaskIds(DREAM_PROACTIVE_TASK_ID_PREFIX)) {
    if ((await findAuthor(id)).characterId === characterId) await TaskMgrService.removeTask(id);
  }
}

export async function report(progress: Progress | undefined, text: string): Promise<void> {
  if (!progress) return;
  progress(text);
  await sleep(DRAW_DELAY_MS);
}
