import { phone } from '../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH, SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { deleteUnusedChatImages } from '../chat/session/chatImages.ts';
import { deleteDrafts } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import { DreamService } from '../dreams/DreamService.ts';
import { cancelMessageNotices } from '../notifications/cancelProactiveMessages.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import type { DrawerEntry } from './DrawerEntry.ts';

const cacheFile = (sessionId: string) => `${SESSIONS_LOCAL_FILE_PATH_BASE}/${sessionId}`;

/** The chat, its messages with their pictures, what is typed in it, and what its engine has kept of it. */
export async function deleteChat(sessionId: string, unread: DrawerEntry[]): Promise<void> {
  const database = await Database.getInstance();
  // What its character would still say in it goes first: that would bring the chat back.
  await TaskMgrService.removeTask(`${DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX}${sessionId}.json`);
  const waiting = await database.findUnreadMessagesBySessionId(sessionId);
  const unreadIds = [...waiting.map(({ id }) => id), ...unread.flatMap(({ unreadMsgId }) => unreadMsgId ?? [])];
  const pictures = await database.findChatPictures({ sessionId });
  await database.deleteChat(sessionId, unreadIds);
  await cancelMessageNotices(unreadIds);
  await deleteDrafts(sessionId);
  await deleteUnusedChatImages(pictures);
  await phone.files.delete(cacheFile(sessionId));
  for (const log of [sessionId, 'last_repl']) await phone.files.delete(`${LLAMACPP_LOG_PATH}${log}.log`);
}

export async function deleteUnread({ unreadMsgId }: DrawerEntry): Promise<void> {
  if (unreadMsgId === null) return;
  await (await Database.getInstance()).deleteUnreadMessageById(unreadMsgId);
  await cancelMessageNotices([unreadMsgId]);
}

/** What its character has written meanwhile becomes part of the chat. An unread message without one begins its own. */
export async function markAsRead(entry: DrawerEntry): Promise<void> {
  const { unreadMsgId, sessionId } = entry;
  const database = await Database.getInstance();
  const unread = unreadMsgId === null ? null : await database.findUnreadMessageById(unreadMsgId);
  if (unread && !(await database.findChatHistoryGroupBySessionId(sessionId))) await storeChatOf(entry, database);
  await DreamService.appendDueMessages(sessionId);
  if (unread?.sessionId) await DreamService.appendUnreadMsgToSession(unread.id);
  else if (unread) {
    const { id, timestamp, message, characterId } = unread;
    await database.deliverUnreadMessage(id, [{ sessionId, timestamp, message, characterId }]);
    await cancelMessageNotices([id]);
  }
}

async function storeChatOf({ sessionId, displayName, characterId, date }: DrawerEntry, database: Database) {
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name: displayName,
    characterId,
    displayPrompt: null,
    // The message is the chat's first: no built-in greeting stands before it.
    overrideGreeting: '',
    overrideScene: null,
    created: date,
    roleplayId: null,
    metaData: null,
  });
}

/** Bytes that the engine keeps of the chat, to go on faster. */
export async function readCacheSize(sessionId: string): Promise<number> {
  const path = cacheFile(sessionId);
  return (await phone.files.exists(path)) ? (await phone.files.stat(path)).size : 0;
}
