import { Database } from '../database/Database.ts';
import type { InferTaskInput } from '../tasks/TaskRecord.ts';
import {
  DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX as CONTINUED,
  DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX as NEW_TOPIC,
} from '../tasks/taskIds.ts';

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
