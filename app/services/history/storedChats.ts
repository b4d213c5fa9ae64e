import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH, TEMPORARY } from '../../config/folders.ts';
import { sessionFileOf } from '../chat/replies/sessionFileOf.ts';
import { deleteUnusedChatImages } from '../chat/session/chatImages.ts';
import { deleteDrafts } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import { DreamService } from '../dreams/DreamService.ts';
import { cancelMessageNotices } from '../notifications/cancelProactiveMessages.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import type { DrawerEntry } from './DrawerEntry.ts';

/** Deletes the chat with its messages, pictures, draft and engine cache. */
export async function deleteChat(sessionId: string, unread: DrawerEntry[]): Promise<void> {
  const database = await Database.getInstance();
  // First the scheduled message of its character, which would create the chat again.
  await TaskMgrService.removeTask(`${DREAM_PROACTIVE_CONTINUE_CHAT_TASK_ID_PREFIX}${sessionId}.json`);
  const waiting = await database.findUnreadMessagesBySessionId(sessionId);
  const unreadIds = [...waiting.map(({ id }) => id), ...unread.flatMap(({ unreadMsgId }) => unreadMsgId ?? [])];
  const pictures = await database.findChatPictures(sessionId);
  const chat = await database.findChatHistoryGroupBySessionId(sessionId);
  // At once: if the page is closed in between, nobody could cancel the notices any more.
  await Promise.all([
    database.deleteChat(sessionId, unreadIds),
    cancelMessageNotices(unreadIds),
    deleteRest(sessionId),
    phone.files.delete(logOf('last_repl')),
  ]);
  if (chat?.characterId) await DreamService.dropPrepared(chat.characterId);
  await deleteUnusedChatImages(pictures);
}

const logOf = (name: string) => `${LLAMACPP_LOG_PATH}${name}.log`;

/** What lies outside the database. */
async function deleteRest(sessionId: string): Promise<void> {
  // What was exported lies there until the next start.
  const exports = ['chat_history.txt', `_${sessionId}_history.json`];
  const shared = (await phone.files.list(TEMPORARY)).filter(({ name }) => exports.some((end) => name.endsWith(end)));
  const files = [sessionFileOf(sessionId), logOf(sessionId), ...shared.map(({ path }) => path)];
  await Promise.all([deleteDrafts(sessionId), ...files.map((file) => phone.files.delete(file))]);
}

/** At the start: the page was closed too early, or an agent has ended after its chat was deleted, and stored what it did. */
export async function finishDeletions(): Promise<void> {
  const database = await Database.getInstance();
  for (const sessionId of await database.findGoneChats()) {
    await deleteRest(sessionId);
    await database.deleteGoneChat(sessionId);
  }
}

export async function deleteUnread({ unreadMsgId }: DrawerEntry): Promise<void> {
  if (unreadMsgId === null) return;
  await (await Database.getInstance()).deleteUnreadMessageById(unreadMsgId);
  await cancelMessageNotices([unreadMsgId]);
}

/** Moves the character's unread messages into the chat, each once. A message without a chat starts a new one. */
export const markAsRead = (entry: DrawerEntry): Promise<void> => inTurn('unread messages', () => deliver(entry));

async function deliver(entry: DrawerEntry): Promise<void> {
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
    // The chat begins with this message, without a greeting.
    overrideGreeting: '',
    overrideScene: null,
    created: date,
    roleplayId: null,
    metaData: null,
  });
}

/** Size in bytes of the engine's cache. */
export async function readCacheSize(sessionId: string): Promise<number> {
  const path = sessionFileOf(sessionId);
  return (await phone.files.exists(path)) ? (await phone.files.stat(path)).size : 0;
}
