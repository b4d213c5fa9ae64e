import { phone } from '../../../phone/ports/phone.ts';
import { SESSIONS_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { deleteUnusedChatImages } from '../chat/session/chatImages.ts';
import { Database } from '../database/Database.ts';
import { DreamService } from '../dreams/DreamService.ts';
import type { DrawerEntry } from './DrawerEntry.ts';

const cacheFile = (sessionId: string) => `${SESSIONS_LOCAL_FILE_PATH_BASE}/${sessionId}`;

/** The chat, its messages with their pictures, and what its engine has kept of it. */
export async function deleteChat(sessionId: string, unread: DrawerEntry[]): Promise<void> {
  const database = await Database.getInstance();
  const pictures = await database.findChatPictures({ sessionId });
  await database.deleteChat(
    sessionId,
    unread.flatMap(({ unreadMsgId }) => unreadMsgId ?? []),
  );
  await deleteUnusedChatImages(pictures);
  await phone.files.delete(cacheFile(sessionId));
}

export async function deleteUnread({ unreadMsgId }: DrawerEntry): Promise<void> {
  if (unreadMsgId !== null) await (await Database.getInstance()).deleteUnreadMessageById(unreadMsgId);
}

/** The message goes into the chat that it continues, or into a new one of its own. */
export async function markAsRead(entry: DrawerEntry): Promise<void> {
  const { unreadMsgId, sessionId } = entry;
  if (unreadMsgId === null) return;
  const database = await Database.getInstance();
  const unread = await database.findUnreadMessageById(unreadMsgId);
  if (!unread) return;
  if (!(await database.findChatHistoryGroupBySessionId(sessionId))) await storeChatOf(entry, database);
  if (unread.sessionId) {
    await DreamService.appendUnreadMsgToSession(unreadMsgId);
  } else {
    const { timestamp, message, characterId } = unread;
    await database.deliverUnreadMessage(unreadMsgId, [{ sessionId, timestamp, message, characterId }]);
  }
}

async function storeChatOf({ sessionId, displayName, characterId, date }: DrawerEntry, database: Database) {
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name: displayName,
    characterId,
    displayPrompt: null,
    overrideGreeting: null,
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
