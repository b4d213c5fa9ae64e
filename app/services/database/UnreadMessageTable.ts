import type { ResultSet } from '../../../phone/ports/database.ts';
import { defineTable } from './defineTable.ts';
import { IS_UP_TO_DATE } from './goneMessages.ts';
import { Repository } from './sql.ts';

/** A message that a character wrote without being asked. */
export interface UnreadMessage {
  id: number;
  /** When the user gets it. */
  timestamp: number;
  message: string;
  characterId: string;
  /** The session it continues. */
  sessionId: string | null;
}

export const UNREAD_MESSAGES = defineTable<UnreadMessage>({
  name: 'UnreadMessage',
  title: 'unread messages',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    timestamp: 'Timestamp INTEGER NOT NULL',
    message: 'Message TEXT NOT NULL',
    characterId: 'CharacterId TEXT NOT NULL',
    sessionId: 'SessionId TEXT',
  },
  addedLater: ['sessionId'],
  isBackedUp: IS_UP_TO_DATE,
});

export class UnreadMessageTable extends Repository {
  insertUnreadMessage(
    timestamp: number,
    message: string,
    characterId: string,
    sessionId: string | null,
  ): Promise<ResultSet[]> {
    return this.run(UNREAD_MESSAGES.insert({ timestamp, message, characterId, sessionId }));
  }

  /** Those already due, the newest first. */
  getAllUnreadMessages(offset = 0, limit = 10, before = 0): Promise<UnreadMessage[]> {
    const condition = 'WHERE Timestamp < ? ORDER BY Timestamp DESC LIMIT ? OFFSET ?';
    return this.find(UNREAD_MESSAGES, condition, before || Date.now(), limit, offset);
  }

  findUnreadMessageById(id: number): Promise<UnreadMessage | null> {
    return this.findFirst(UNREAD_MESSAGES, 'WHERE Id = ?', id);
  }

  /** Due or not yet. */
  findUnreadMessagesByCharacterId(characterId: string): Promise<UnreadMessage[]> {
    return this.find(UNREAD_MESSAGES, 'WHERE CharacterId = ?', characterId);
  }

  /** Due or not yet, the oldest first. */
  findUnreadMessagesBySessionId(sessionId: string): Promise<UnreadMessage[]> {
    return this.find(UNREAD_MESSAGES, 'WHERE SessionId = ? ORDER BY Timestamp', sessionId);
  }

  /** Ids of characters with unread messages, due or not yet. */
  async findUnreadWriters(): Promise<string[]> {
    const rows = await this.rows('SELECT DISTINCT CharacterId FROM UnreadMessage');
    return rows.map((row) => row.CharacterId);
  }

  setUnreadMessageTime(id: number, timestamp: number): Promise<ResultSet[]> {
    return this.write('UPDATE UnreadMessage SET Timestamp = ? WHERE Id = ?', timestamp, id);
  }

  deleteUnreadMessageById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage WHERE Id = ?', id);
  }

  /** Those not due yet. */
  deleteComingMessages(): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage WHERE Timestamp > ?', Date.now());
  }

  deleteAllUnreadMessages(): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage');
  }
}
