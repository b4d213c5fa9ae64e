import type { Character } from '../../models/characters/Character.ts';
import { Database } from '../database/Database.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../tasks/TaskRecord.ts';
import { resultOf } from '../tasks/taskFiles.ts';
import {
  DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX,
  DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX,
} from '../tasks/taskIds.ts';

/**
 * Schedules what allowed characters have written. A message whose turn hasn't come, because another one of its character
 * is waiting, stays where it is until later; so does that of a character who may no longer write.
 */
export async function deliverDreams(allowed: Map<string, Character>): Promise<void> {
  for (const task of await TaskMgrService.getCompletedTasks(DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX)) {
    const character = allowed.get(keyOf(task, DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX));
    if (character) await deliver(task, character, null);
  }
  const database = await Database.getInstance();
  for (const task of await TaskMgrService.getCompletedTasks(DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX)) {
    const sessionId = keyOf(task, DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX);
    const chat = await database.findChatHistoryGroupBySessionId(sessionId);
    const character = allowed.get(chat?.characterId ?? '');
    if (character) await deliver(task, character, sessionId);
  }
}

const keyOf = ({ id }: TaskRecord, prefix: string) => id.slice(prefix.length).replace(/\.json.*$/, '');

async function deliver(task: TaskRecord, character: Character, sessionId: string | null): Promise<void> {
  const text = messageIn(resultOf(task) ?? '');
  // There is nothing to tell, or a run that was cut off has scheduled it and left the file.
  const isSettled = !text || (await isKnown(text, character.id));
  if (isSettled || (await NotificationService.scheduleProactiveMessage(character, text, sessionId))) {
    await TaskMgrService.removeTask(task.id);
  }
}

/** Models like to put what somebody says in quotation marks. */
const messageIn = (result: string) => result.trim().replace(/^["']/, '').replace(/["']$/, '');

async function isKnown(text: string, characterId: string): Promise<boolean> {
  const messages = await (await Database.getInstance()).findUnreadMessagesByCharacterId(characterId);
  return messages.some(({ message }) => message === text);
}
