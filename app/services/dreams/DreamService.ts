import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import { DREAM_APP_PATH } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { cancelMessageNotices, cancelProactiveMessages } from '../notifications/cancelProactiveMessages.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from '../notifications/noticeIds.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../tasks/TaskRecord.ts';
import { DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX, DREAM_PROACTIVE_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { humaniseDuration } from '../utils/dates.ts';
import { join } from '../utils/paths.ts';
import { deliverDreams } from './deliverDreams.ts';
import { DREAM_PASS } from './dreamTasks.ts';
import { dropPrepared } from './dropPrepared.ts';
import { forgetImpossibleDreams, queueDreams, report } from './queueDreams.ts';

/** Messages that characters send by themselves. */
export class DreamService {
  /** Delivers finished messages, and lets characters without an unread message write a new one. */
  static scheduleDreams(executeNow: boolean, progress?: Progress): Promise<void> {
    return inTurn(DREAM_PASS, () => runPass(executeNow, progress));
  }

  /** The part of it for the time while a chat is open. Characters that have begun to write go on with that. */
  static exchangeTasks(): Promise<void> {
    return inTurn(DREAM_PASS, async () => {
      const allowed = await findAllowedCharacters();
      await deliverDreams(allowed);
      await queueDreams(allowed, { keepsPending: true });
    });
  }

  static readonly dropPrepared = dropPrepared;

  static completeDreamTasks(): Promise<void> {
    return inTurn(DREAM_PASS, async () => deliverDreams(await findAllowedCharacters()));
  }

  /** Tasks for messages about a new topic. */
  static getQueuedTasks(): Promise<TaskRecord[]> {
    return TaskMgrService.getPendingTasks(DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX);
  }

  /** Messages that are scheduled for later. */
  static async getQueuedDreams() {
    const scheduled = await phone.notices.scheduled();
    return scheduled.filter(({ notice, repeat }) => !repeat && notice.id.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX));
  }

  /** Appends an opened message to the chat that it continues, after a note of how much time has passed. */
  static async appendUnreadMsgToSession(unreadId: number): Promise<void> {
    const database = await Database.getInstance();
    const unread = await database.findUnreadMessageById(unreadId);
    if (!unread?.sessionId) {
      await database.deleteUnreadMessageById(unreadId);
      return;
    }
    const { sessionId, characterId, message } = unread;
    const now = Date.now();
    const before = (await database.getLatestMessageForSessionId(sessionId))?.timestamp ?? 0;
    // There may be newer messages in the chat.
    const isLast = unread.timestamp > before && unread.timestamp <= now;
    const timestamp = isLast ? unread.timestamp : Math.max(now, before + 2);
    const messages = [{ sessionId, characterId, timestamp, message }];
    if (before) {
      const passed = humaniseDuration(Math.floor((timestamp - before) / 1000), 'en');
      const at = Math.max(timestamp - 1000, before + 1);
      messages.unshift({ sessionId, characterId, timestamp: at, message: `*[${passed} passed]*` });
    }
    await database.deliverUnreadMessage(unreadId, messages);
    await cancelMessageNotices([unreadId]);
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  }

  /** Before a chat opens: appends the messages that its character has written meanwhile. */
  static async appendDueMessages(sessionId: string): Promise<void> {
    const messages = await (await Database.getInstance()).findUnreadMessagesBySessionId(sessionId);
    const due = messages.filter(({ timestamp }) => timestamp <= Date.now());
    for (const { id } of due) await DreamService.appendUnreadMsgToSession(id);
  }

  /** Deletes all messages that characters have written by themselves, and those in preparation. */
  static async forgetAll(): Promise<void> {
    await TaskMgrService.removeTasks(DREAM_PROACTIVE_TASK_ID_PREFIX);
    const database = await Database.getInstance();
    const messages = await database.getAllUnreadMessages(0, -1, Number.MAX_SAFE_INTEGER);
    await database.deleteAllUnreadMessages();
    await cancelMessageNotices(messages.map(({ id }) => id));
    // Also notices whose message no longer exists.
    await cancelProactiveMessages();
    await phone.files.delete(join(DREAM_APP_PATH, 'infer.log'));
  }

  /** Cancels the notices of the character's unread messages; the messages stay. */
  static async deleteAllScheduledNotifsForCharId(characterId: string): Promise<void> {
    const database = await Database.getInstance();
    const messages = await database.findUnreadMessagesByCharacterId(characterId);
    await cancelMessageNotices(messages.map(({ id }) => id));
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
  await NotificationService.renewMessageNotices();
  await deliverDreams(allowed);
  await forgetImpossibleDreams();
  if (executeNow) await executeQueued(progress);
  await queueDreams(allowed, { executeNow, progress });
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
