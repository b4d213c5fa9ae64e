/*
 * Counts and lists one character's rows of ChatHistory; only the listing joins ChatHistoryGroup,
 * so the counts also include messages whose session has no row there.
 */
import { MESSAGES, type StoredMessage } from './ChatTables.ts';
import { Repository } from './sql.ts';

/** Queries about one character's messages. */
export class DBChatService extends Repository {
  /** In all sessions, scene chats included. */
  countCharacterMessages(characterId: string): Promise<number> {
    return this.number('SELECT COUNT(*) FROM ChatHistory WHERE CharacterId = ?', characterId);
  }

  countCharacterSessions(characterId: string): Promise<number> {
    return this.number('SELECT COUNT(DISTINCT SessionId) FROM ChatHistory WHERE CharacterId = ?', characterId);
  }

  /** The newest first, without those of scene chats. */
  async getChatHistoriesByCharacterId(characterId: string, limit = 10): Promise<StoredMessage[]> {
    // The inner join drops messages of sessions without a group row. Id decides between equal
    // timestamps, so the one stored last comes first.
    const rows = await this.rows(
      `SELECT Message.* FROM ChatHistory AS Message JOIN ChatHistoryGroup AS Session USING (SessionId)
       WHERE Message.CharacterId = ? AND Session.RoleplayId IS NULL
       ORDER BY Message.Timestamp DESC, Message.Id DESC LIMIT ?`,
      characterId,
      limit,
    );
    // Set after the spread, so 0 replaces any nonLocal that toRecord gives.
    return rows.map((row) => ({ ...MESSAGES.toRecord(row), nonLocal: 0 }));
  }
}
