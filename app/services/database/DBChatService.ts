import { type ChatHistoryEntry, MESSAGE } from './ChatTables.ts';
import { fromRow, Repository } from './sql.ts';

/** What is asked about one character's messages. It only reads. */
export class DBChatService extends Repository {
  /** In all sessions, scene chats included. */
  countCharacterMessages(characterId: string): Promise<number> {
    return this.number('SELECT COUNT(*) FROM ChatHistory WHERE CharacterId = ?', characterId);
  }

  countCharacterSessions(characterId: string): Promise<number> {
    return this.number('SELECT COUNT(DISTINCT SessionId) FROM ChatHistory WHERE CharacterId = ?', characterId);
  }

  /** The newest first, without those of scene chats. */
  async getChatHistoriesByCharacterId(
    characterId: string,
    limit = 10,
  ): Promise<(ChatHistoryEntry & { displayName: string | null })[]> {
    const rows = await this.rows(
      `SELECT Message.* FROM ChatHistory AS Message JOIN ChatHistoryGroup AS Session USING (SessionId)
       WHERE Message.CharacterId = ? AND Session.RoleplayId IS NULL
       ORDER BY Message.Timestamp DESC, Message.Id DESC LIMIT ?`,
      characterId,
      limit,
    );
    return rows.map((row) => ({ ...fromRow(MESSAGE, row), displayName: row.DisplayName ?? null, nonLocal: 0 }));
  }
}
