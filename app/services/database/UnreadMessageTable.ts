import type { ResultSet } from '../../../phone/ports/database.ts';
import { type Columns, fromRow, insertInto, Repository } from './sql.ts';

/** A message that a character sent by itself. */
export interface UnreadMessage {
  id: number;
  /** When its notice fires. */
  timestamp: number;
  message: string;
  characterId: string;
  /** The session it continues. */
  sessionId: string | null;
}

const UNREAD: Columns<UnreadMessage> = {
  id: 'Id',
  timestamp: 'Timestamp',
  message: 'Message',
  characterId: 'CharacterId',
  sessionId: 'SessionId',
};

export class UnreadMessageTable extends Repository {
  insertUnreadMessage(
    timestamp: number,
    message: string,
    characterId: string,
    sessionId: string | null,
  ): Promise<ResultSet[]> {
    const values = { Timestamp: timestamp, Message: message, CharacterId: characterId, SessionId: sessionId };
    return this.run(insertInto('UnreadMessage', values));
  }

  /** Those already due, the newest first. */
  async getAllUnreadMessages(offset = 0, limit = 10, before = 0): Promise<UnreadMessage[]> {
    const rows = await this.rows(
      'SELECT * FROM UnreadMessage WHERE Timestamp < ? ORDER BY Timestamp DESC LIMIT ? OFFSET ?',
      before || Date.now(),
      limit,
      offset,
    );
    return rows.map((row) => fromRow(UNREAD, row));
  }

  async findUnreadMessageById(id: number): Promise<UnreadMessage | null> {
    const row = await this.row('SELECT * FROM UnreadMessage WHERE Id = ?', id);
    return row && fromRow(UNREAD, row);
  }

  /** Due or not. */
  async findUnreadMessagesByCharacterId(characterId: string): Promise<UnreadMessage[]> {
    const rows = await this.rows('SELECT * FROM UnreadMessage WHERE CharacterId = ?', characterId);
    return rows.map((row) => fromRow(UNREAD, row));
  }

  deleteUnreadMessageById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage WHERE Id = ?', id);
  }

  deleteAllUnreadMessages(): Promise<ResultSet[]> {
    return this.write('DELETE FROM UnreadMessage');
  }
}
