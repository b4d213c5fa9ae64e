import type { ResultSet, Statement } from '../../../phone/ports/database.ts';
import { containing } from './containing.ts';
import { DELETE_ALL_MESSAGES } from './latestMessages.ts';
import { type Columns, fromRow, insertInto, Repository, toValues, update } from './sql.ts';

/** One chat session. */
export interface ChatHistoryGroup {
  sessionId: string;
  name: string;
  /** Always 0. */
  chatType: number;
  /** The greeting shown at the top of the chat; in the history listing the latest message. */
  displayPrompt: string | null;
  /** None for a scene chat. */
  characterId: string | null;
  overrideGreeting: string | null;
  /** Scenario text in place of the character's own. */
  overrideScene: string | null;
  /** When the session was last written; in the history listing the latest message's time. */
  created: number;
  roleplayId: number | null;
  /** JSON text of an object with the field `modelPath`. */
  metaData: string | null;
}

export type ListedChat = ChatHistoryGroup & { latestChatMsg: string };

/** One chat message. */
export interface ChatHistoryEntry {
  id: number;
  sessionId: string;
  timestamp: number;
  /** As the model sees it. */
  message: string;
  /** "user", or the character that spoke. */
  characterId: string;
  /** Shown instead of the message. */
  displayMsg: string | null;
  /** File name in the chat images' folder. */
  imgPath: string | null;
  /** 1 when its content left the device. */
  nonLocal: number;
}

const GROUP: Columns<ChatHistoryGroup> = {
  sessionId: 'SessionId',
  name: 'Name',
  chatType: 'ChatType',
  displayPrompt: 'DisplayPrompt',
  characterId: 'CharacterId',
  overrideGreeting: 'OverrideGreeting',
  overrideScene: 'OverrideScene',
  created: 'Created',
  roleplayId: 'RoleplayId',
  metaData: 'MetaData',
};

export const MESSAGE: Columns<ChatHistoryEntry> = {
  id: 'Id',
  sessionId: 'SessionId',
  timestamp: 'Timestamp',
  message: 'Message',
  characterId: 'CharacterId',
  displayMsg: 'DisplayMsg',
  imgPath: 'ImgPath',
  nonLocal: 'NonLocal',
};

type NewMessage = Omit<ChatHistoryEntry, 'id' | 'displayMsg' | 'imgPath' | 'nonLocal'> & Partial<ChatHistoryEntry>;

function insertMessage(message: NewMessage): Statement {
  const { id: _, ...columns } = MESSAGE;
  return insertInto('ChatHistory', toValues(columns, { ...message, nonLocal: message.nonLocal ?? 0 }));
}

/** Chat sessions and their messages. No foreign keys: a chat goes whole only with `deleteChat`. */
export class ChatTables extends Repository {
  /** Sessions that hold a message, the most recently active first. The search takes "%" and "_" as wildcards. */
  async getChatHistoryGroups(search: string | null = null, offset = 0, limit = 10): Promise<ListedChat[]> {
    const wanted = search?.trim();
    const pattern = wanted && containing(wanted);
    const rows = await this.rows(
      `SELECT Session.*, Message.Timestamp, Message.Message, Message.DisplayMsg
       FROM LatestMessages AS Latest
         JOIN ChatHistoryGroup AS Session ON Session.SessionId = Latest.SessionId
         JOIN ChatHistory AS Message ON Message.Id = Latest.MessageId
       ${pattern ? 'WHERE Session.Name GLOB ? OR Message.Message GLOB ?' : ''}
       ORDER BY Latest.Timestamp DESC, Latest.MessageId DESC LIMIT ? OFFSET ?`,
      ...(pattern ? [pattern, pattern] : []),
      limit,
      offset,
    );
    return rows.map((row) => {
      const latest: string = row.DisplayMsg ?? row.Message;
      return { ...fromRow(GROUP, row), displayPrompt: latest, created: row.Timestamp, latestChatMsg: latest };
    });
  }

  async findChatHistoryGroupBySessionId(sessionId: string): Promise<ChatHistoryGroup | null> {
    const row = await this.row('SELECT * FROM ChatHistoryGroup WHERE SessionId = ?', sessionId);
    return row && fromRow(GROUP, row);
  }

  /** Replaces the whole row of a session that exists. */
  insertOrUpdateChatHistoryGroup(group: Omit<ChatHistoryGroup, 'chatType'>): Promise<ResultSet[]> {
    return this.run(insertInto('ChatHistoryGroup', toValues(GROUP, { ...group, chatType: 0 }), 'INSERT OR REPLACE'));
  }

  updateChatHistoryGroupName(sessionId: string, name: string): Promise<ResultSet[]> {
    return this.write('UPDATE ChatHistoryGroup SET Name = ? WHERE SessionId = ?', name, sessionId);
  }

  deleteAllChatHistoryGroups(): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistoryGroup');
  }

  deleteChatHistoryGroupByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistoryGroup WHERE CharacterId = ?', characterId);
  }

  deleteChatHistoryGroupBySessionId(sessionId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistoryGroup WHERE SessionId = ?', sessionId);
  }

  /** The first result's `insertId` is the new message's id. */
  insertChatHistory(message: NewMessage): Promise<ResultSet[]> {
    return this.run(insertMessage(message));
  }

  /** An unread message becomes these messages of its chat, or all stays as it is. */
  deliverUnreadMessage(unreadId: number, messages: NewMessage[]): Promise<ResultSet[]> {
    return this.db.batch([
      ...messages.map(insertMessage),
      { sql: 'DELETE FROM UnreadMessage WHERE Id = ?', values: [unreadId] },
    ]);
  }

  /** These become the session's messages, all of them or none. */
  replaceChatHistory(sessionId: string, messages: Omit<NewMessage, 'sessionId'>[]): Promise<ResultSet[]> {
    return this.db.batch([
      { sql: 'DELETE FROM ChatHistory WHERE SessionId = ?', values: [sessionId] },
      ...messages.map((message) => insertMessage({ ...message, sessionId })),
    ]);
  }

  updateChatHistoryMessage({
    id,
    ...changes
  }: Pick<ChatHistoryEntry, 'id' | 'message' | 'displayMsg' | 'nonLocal' | 'imgPath'>): Promise<ResultSet[]> {
    const { message, displayMsg, nonLocal, imgPath } = MESSAGE;
    return this.run(update('ChatHistory', id, toValues({ message, displayMsg, nonLocal, imgPath }, changes)));
  }

  /** File names of the pictures that messages of the session, or of the character, hold. */
  async findChatPictures(by: { sessionId: string } | { characterId: string }): Promise<string[]> {
    const [column, value] = 'sessionId' in by ? ['SessionId', by.sessionId] : ['CharacterId', by.characterId];
    const rows = await this.rows(
      `SELECT DISTINCT ImgPath FROM ChatHistory WHERE ${column} = ? AND ImgPath IS NOT NULL`,
      value,
    );
    return rows.map((row) => row.ImgPath);
  }

  async isChatPictureUsed(imgPath: string): Promise<boolean> {
    return (await this.row('SELECT 1 FROM ChatHistory WHERE ImgPath = ? LIMIT 1', imgPath)) !== null;
  }

  /** Only its picture: `rowsAffected` is 0 when the message is gone. After a restore its id may be another chat's. */
  setChatPicture(sessionId: string, id: number, imgPath: string): Promise<ResultSet[]> {
    return this.write('UPDATE ChatHistory SET ImgPath = ? WHERE Id = ? AND SessionId = ?', imgPath, id, sessionId);
  }

  /** A new message in the place of an old one. The last result's `insertId` is its id. */
  replaceChatHistoryMessage(id: number, message: NewMessage): Promise<ResultSet[]> {
    return this.db.batch([{ sql: 'DELETE FROM ChatHistory WHERE Id = ?', values: [id] }, insertMessage(message)]);
  }

  deleteChatHistoryById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistory WHERE Id = ?', id);
  }

  deleteChatHistoryByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistory WHERE CharacterId = ?', characterId);
  }

  deleteChatHistoryBySessionId(sessionId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM ChatHistory WHERE SessionId = ?', sessionId);
  }

  async deleteAllChatHistories(): Promise<ResultSet[]> {
    return (await this.db.batch(DELETE_ALL_MESSAGES)).slice(-2, -1);
  }

  /** A chat with its messages, and the unread ones that would have continued it. */
  deleteChat(sessionId: string, unreadIds: number[]): Promise<ResultSet[]> {
    return this.db.batch([
      { sql: 'DELETE FROM ChatHistoryGroup WHERE SessionId = ?', values: [sessionId] },
      { sql: 'DELETE FROM ChatHistory WHERE SessionId = ?', values: [sessionId] },
      ...unreadIds.map((id) => ({ sql: 'DELETE FROM UnreadMessage WHERE Id = ?', values: [id] })),
    ]);
  }

  /** All chats, and what characters have written by themselves. */
  deleteAllChats(): Promise<ResultSet[]> {
    return this.db.batch([
      { sql: 'DELETE FROM ChatHistoryGroup' },
      ...DELETE_ALL_MESSAGES,
      { sql: 'DELETE FROM UnreadMessage' },
    ]);
  }

  async getLatestMessageForSessionId(sessionId: string): Promise<ChatHistoryEntry | null> {
    const row = await this.row(
      'SELECT * FROM ChatHistory WHERE SessionId = ? ORDER BY Timestamp DESC, Id DESC LIMIT 1',
      sessionId,
    );
    return row && fromRow(MESSAGE, row);
  }

  /** The newest messages of the time range, oldest first: later than `after`, and not later than `upTo`. */
  async findChatHistoryBySessionId(
    sessionId: string,
    after = 0,
    upTo: number | null = null,
    limit: number | null = null,
  ): Promise<ChatHistoryEntry[]> {
    const rows = await this.rows(
      `SELECT * FROM ChatHistory WHERE SessionId = ? AND Timestamp > ? ${upTo === null ? '' : 'AND Timestamp <= ?'}
       ORDER BY Timestamp DESC, Id DESC LIMIT ?`,
      sessionId,
      after,
      ...(upTo === null ? [] : [upTo]),
      limit ?? -1,
    );
    return rows.reverse().map((row) => fromRow(MESSAGE, row));
  }

  getNumberOfChatHistoryMessages(): Promise<number> {
    return this.number('SELECT COUNT(*) FROM ChatHistory');
  }

  async aggregateAllCharacterIdsInChatHistorySession(sessionId: string): Promise<string[]> {
    const rows = await this.rows('SELECT DISTINCT CharacterId FROM ChatHistory WHERE SessionId = ?', sessionId);
    return rows.map((row) => row.CharacterId);
  }
}
