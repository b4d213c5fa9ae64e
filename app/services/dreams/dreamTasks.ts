import { Database } from '../database/Database.ts';
import type { InferTaskInput } from '../tasks/TaskRecord.ts';
import { listTaskIds, TASK_STATES, type TaskState } from '../tasks/taskFiles.ts';
import {
  DREAM_PROACTIVE_TASK_ID_PREFIX as ALL,
  DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX as CONTINUED,
  DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX as NEW_TOPIC,
} from '../tasks/taskIds.ts';

/** Changes of what characters write by themselves run one after the other, or a message could be delivered twice. */
export const DREAM_PASS = 'dreams';

export interface DreamTaskInput extends InferTaskInput {
  /** Time of the newest message in the chat that it continues. */
  chatUntil?: number;
}

/** The author of a message and the chat that it continues, if any. No author if that chat was deleted. */
export async function findAuthor(taskId: string): Promise<{ characterId: string | null; sessionId: string | null }> {
  const keyBehind = (prefix: string) => taskId.slice(prefix.length).replace(/\.json.*$/, '');
  if (!taskId.startsWith(CONTINUED)) return { characterId: keyBehind(NEW_TOPIC), sessionId: null };
  const sessionId = keyBehind(CONTINUED);
  const chat = await (await Database.getInstance()).findChatHistoryGroupBySessionId(sessionId);
  return { characterId: chat?.characterId ?? null, sessionId };
}

/** Ids of the character's tasks in these states. */
export async function findDreamTasksOf(
  characterId: string,
  states: readonly TaskState[] = TASK_STATES,
): Promise<string[]> {
  const ids = new Set((await Promise.all(states.map((state) => listTaskIds(state, ALL)))).flat());
  const authors = await Promise.all([...ids].map(findAuthor));
  return [...ids].filter((_, index) => authors[index]?.characterId === characterId);
}
