import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import { Database } from '../database/Database.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { PROACTIVE_MESSAGE_NOTIF_ID_PREFIX } from '../notifications/noticeIds.ts';
import { humaniseDuration } from '../utils/dates.ts';

/** Messages that characters send by themselves. */
export class DreamService {
  /** Moves an opened message into the chat that it continues, behind a mark of the time that has passed. */
  static async appendUnreadMsgToSession(unreadId: number): Promise<void> {
    const database = await Database.getInstance();
    const unread = await database.findUnreadMessageById(unreadId);
    if (!unread?.sessionId) {
      await database.deleteUnreadMessageById(unreadId);
      return;
    }
    const { sessionId, characterId, timestamp, message } = unread;
    const passed = humaniseDuration(Math.floor((Date.now() - timestamp) / 1000));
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
