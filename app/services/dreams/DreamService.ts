import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from '../notifications/noticeIds.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../tasks/TaskRecord.ts';
import { DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { humaniseDuration } from '../utils/dates.ts';
import { messageOf } from '../utils/errors.ts';
import { inTurn } from '../utils/inTurn.ts';
import { sleep } from '../utils/values.ts';
import { deliverDreams } from './deliverDreams.ts';
import { writeDream } from './writeDream.ts';

/** So that the screen can draw between two steps. */
const DRAWING_MS = 100;
/** One pass at a time: two would deliver the same message. */
const PASS = 'dreams';

/** Messages that characters send by themselves. */
export class DreamService {
  /** Delivers what characters have written, and lets each who has nothing unread with the user write anew. */
  static scheduleDreams(executeNow: boolean, progress?: Progress): Promise<void> {
    return inTurn(PASS, () => runPass(executeNow, progress));
  }

  static completeDreamTasks(): Promise<void> {
    return inTurn(PASS, async () => deliverDreams(await findAllowedCharacters()));
  }

  /** Those about a new topic. */
  static getQueuedTasks(): Promise<TaskRecord[]> {
    return TaskMgrService.getPendingTasks(DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX);
  }

  /** The messages that wait for their time. */
  static async getQueuedDreams() {
    const scheduled = await phone.notices.scheduled();
    return scheduled.filter(({ notice, repeat }) => !repeat && notice.id.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX));
  }

  /** Moves an opened message into the chat that it continues, behind a mark of the time that has passed. */
  static async appendUnreadMsgToSession(unreadId: number): Promise<void> {
    const database = await Database.getInstance();
    const unread = await database.findUnreadMessageById(unreadId);
    if (!unread?.sessionId) {
      await database.deleteUnreadMessageById(unreadId);
      return;
    }
    const { sessionId, characterId, timestamp, message } = unread;
    const passed = humaniseDuration(Math.floor((Date.now() - timestamp) / 1000), 'en');
    await database.deliverUnreadMessage(unreadId, [
      { sessionId, characterId, timestamp: timestamp - 1000, message: `*[${passed} passed]*` },
      { sessionId, characterId, timestamp, message },
    ]);
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  }

  /** Cancels the notices of the character's unread messages; the messages stay. */
  static async deleteAllScheduledNotifsForCharId(characterId: string): Promise<void> {
    const database = await Database.getInstance();
    const messages = await database.findUnreadMessagesByCharacterId(characterId);
    await Promise.all(messages.map(({ id }) => phone.notices.cancel(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX + id)));
  }
}

async function findAllowedCharacters(): Promise<Map<string, Character>> {
  const [ids, characters] = await Promise.all([
    UserSettingsService.getSetting(UserSettingKey.PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING),
    getAllCharacters(),
  ]);
  const found = ids.map((id) => [id, characters.find((character) => character.id === id)] as const);
  return new Map(found.filter((pair): pair is [string, Character] => pair[1] !== undefined));
}

async function runPass(executeNow: boolean, progress?: Progress): Promise<void> {
  const allowed = await findAllowedCharacters();
  await deliverDreams(allowed);
  if (executeNow) await executeQueued(progress);
  await queueDreams(allowed, executeNow, progress);
  TaskMgrService.kickOffBackgroundTaskQueue().catch(console.error);
  await deliverDreams(allowed);
}

async function executeQueued(progress?: Progress): Promise<void> {
  const tasks = await DreamService.getQueuedTasks();
  for (const [index, { id }] of tasks.entries()) {
    await report(progress, `Executing queued dreams...${index + 1}/${tasks.length}`);
    await TaskMgrService.executeTask(id);
  }
}

async function queueDreams(allowed: Map<string, Character>, executeNow: boolean, progress?: Progress): Promise<void> {
  const database = await Database.getInstance();
  const unread = new Set((await database.getAllUnreadMessages()).map(({ characterId }) => characterId));
  const { length: total } = await UserSettingsService.getSetting(
    UserSettingKey.PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING,
  );
  let queued = 0;
  for (const character of allowed.values()) {
    if (unread.has(character.id)) continue;
    const task = await writeDream(character).catch((error) => {
      console.error(`${character.id} could not write:`, messageOf(error));
      return undefined;
    });
    if (!task) continue;
    queued++;
    await report(progress, `Generating dreams...${queued}/${total}`);
    await TaskMgrService.queueTask(task, executeNow);
  }
}

async function report(progress: Progress | undefined, text: string): Promise<void> {
  if (!progress) return;
  progress(text);
  await sleep(DRAWING_MS);
}
