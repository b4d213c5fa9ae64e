import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { findJobEngine } from '../tasks/findJobEngine.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { listTaskIds, type TaskState } from '../tasks/taskFiles.ts';
import { DREAM_PROACTIVE_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { messageOf } from '../utils/errors.ts';
import { sleep } from '../utils/values.ts';
import { findAuthor, findDreamTasksOf } from './dreamTasks.ts';
import { writeDream } from './writeDream.ts';

/** Lets the page draw between two steps. */
const DRAW_DELAY_MS = 100;

interface Options {
  executeNow?: boolean;
  /** Tasks that haven't run yet stay. Otherwise new ones replace them. */
  keepsPending?: boolean;
  progress?: Progress | undefined;
}

/** Queues a task for each allowed character without a finished, waiting or unread message. */
export async function queueDreams(
  allowed: Map<string, Character>,
  { executeNow = false, keepsPending = false, progress }: Options,
): Promise<void> {
  const busy = await findBusyWriters(keepsPending ? ['completed', 'pending'] : ['completed']);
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
    for (const id of await findDreamTasksOf(character.id, ['pending'])) await TaskMgrService.removeTask(id);
    queued++;
    await report(progress, `${t('Generating dreams...')}${queued}/${total}`);
    await TaskMgrService.queueTask(task, executeNow);
  }
}

/** Characters with a task in one of these states, or with a waiting or unread message. */
async function findBusyWriters(states: readonly TaskState[]): Promise<Set<string | null>> {
  const tasks = await Promise.all(states.map((state) => listTaskIds(state, DREAM_PROACTIVE_TASK_ID_PREFIX)));
  const owners = await Promise.all(tasks.flat().map(findAuthor));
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

export async function report(progress: Progress | undefined, text: string): Promise<void> {
  if (!progress) return;
  progress(text);
  await sleep(DRAW_DELAY_MS);
}
