import type { ResultSet, Statement } from '../../../phone/ports/database.ts';
import { defineTable, flag, zeroIfMissing } from './defineTable.ts';
import { FullTextIndex, type Match } from './FullTextIndex.ts';
import { type Connection, Repository } from './sql.ts';

/** Part of a conversation as one character remembers it, or a fact that the user stored. */
export interface Memory {
  /** 0 before it is stored. */
  id: number;
  /** The id of a chat session; "remember-text" or "none" for a fact that the user stored. */
  sessionId: string;
  /** Times of the first and the last message. */
  minTimestamp: number;
  maxTimestamp: number;
  /** Null before it is summarised. */
  summary: string | null;
  /** Null before it is built; "[]" if there was nothing to build. */
  knowledgeGraphJSON: string | null;
  characterId: string | null;
  frequency: number;
  rawText: string | null;
  rawTextEmbeddingsCreated: boolean;
  summaryEmbeddingsCreated: boolean;
}

/** Session ids of facts that the user stored. */
const BY_HAND = ['remember-text', 'none'];

export const isStoredByHand = ({ sessionId }: Pick<Memory, 'sessionId'>) => BY_HAND.includes(sessionId);

export type FoundMemory = Memory & Match;

export type NewMemory = Omit<Memory, 'id' | 'frequency' | 'rawTextEmbeddingsCreated' | 'summaryEmbeddingsCreated'>;

const TEXTS = new FullTextIndex('Memories', ['Summary', 'KnowledgeGraphJSON', 'RawText'], 'memories');

export const MEMORIES = defineTable<Memory>({
  name: 'Memories',
  title: 'memories',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    sessionId: 'SessionId TEXT NOT NULL',
    minTimestamp: 'MinTimestamp INTEGER NOT NULL',
    maxTimestamp: 'MaxTimestamp INTEGER NOT NULL',
    summary: 'Summary TEXT',
    knowledgeGraphJSON: 'KnowledgeGraphJSON TEXT',
    characterId: 'CharacterId TEXT',
    frequency: zeroIfMissing('Frequency INTEGER DEFAULT 0'),
    rawText: 'RawText TEXT',
    rawTextEmbeddingsCreated: flag('RawTextEmbeddingsCreated INTEGER DEFAULT 0'),
    summaryEmbeddingsCreated: flag('SummaryEmbeddingsCreated INTEGER DEFAULT 0'),
  },
  indexes: [
    'CREATE INDEX IF NOT EXISTS Memories_MaxTimestamp_Index ON Memories (MaxTimestamp)',
    'CREATE INDEX IF NOT EXISTS Memories_Summary_Null_Index ON Memories (Id) WHERE Summary IS NULL',
    `CREATE INDEX IF NOT EXISTS Memories_KnowledgeGraphJSON_Null_Index ON Memories (Id)
      WHERE KnowledgeGraphJSON IS NULL`,
  ],
  deleteAll: TEXTS.delete(),
  isRestored: ({ characterId, rawText, summary, knowledgeGraphJSON }) =>
    Boolean(characterId && (rawText || summary || knowledgeGraphJSON)),
});

/** A fact stored by hand covers one moment, part of a conversation a time range. */
const NEWEST_OF_CONVERSATIONS = `
  SELECT SessionId, MAX(MaxTimestamp) AS CollectedUntil FROM Memories
  WHERE MinTimestamp < MaxTimestamp GROUP BY SessionId`;

/**
 * Up to when each chat has been turned into memories, so that deleted ones aren't made again. An older database gets it
 * from the memories that are left.
 */
export const COLLECTED_CHATS = defineTable<{ sessionId: string; collectedUntil: number }>({
  name: 'CollectedChats',
  title: 'collected chats',
  columns: { sessionId: 'SessionId', collectedUntil: 'CollectedUntil' },
  create: [`CREATE TABLE IF NOT EXISTS CollectedChats AS ${NEWEST_OF_CONVERSATIONS}`],
  indexes: ['CREATE UNIQUE INDEX IF NOT EXISTS CollectedChats_SessionId_Index ON CollectedChats (SessionId)'],
});

/** For a backup without collected chats. */
export const FILL_COLLECTED_CHATS: Statement = { sql: `INSERT INTO CollectedChats ${NEWEST_OF_CONVERSATIONS}` };

export class DBMemoryService extends Repository {
  /** Makes the memories searchable. Needs their table. */
  static initDb(connection: Connection): Promise<void> {
    return TEXTS.create(connection);
  }

  findLatestMemoryBySessionId(sessionId: string): Promise<Memory | null> {
    return this.findFirst(MEMORIES, 'WHERE SessionId = ? ORDER BY MaxTimestamp DESC', sessionId);
  }

  getAllMemories(): Promise<Memory[]> {
    return this.find(MEMORIES);
  }

  async findCharacterIds(): Promise<string[]> {
    const rows = await this.rows('SELECT DISTINCT CharacterId FROM Memories WHERE CharacterId IS NOT NULL');
    return rows.map((row) => String(row.CharacterId));
  }

  countMemoriesByCharacterId(characterId: string): Promise<number> {
    return this.count('WHERE CharacterId = ?', characterId);
  }

  findMemoryById(id: number): Promise<Memory | null> {
    return this.findFirst(MEMORIES, 'WHERE Id = ?', id);
  }

  async findIdsByCharacterId(characterId: string): Promise<number[]> {
    const rows = await this.rows('SELECT Id FROM Memories WHERE CharacterId = ?', characterId);
    return rows.map(({ Id }) => Id);
  }

  /** The ids of all memories and of their characters. */
  async findOwners(): Promise<Pick<Memory, 'id' | 'characterId'>[]> {
    const rows = await this.rows('SELECT Id, CharacterId FROM Memories');
    return rows.map(({ Id, CharacterId }) => ({ id: Id, characterId: CharacterId }));
  }

  /** Of one chat, or of all chats. */
  findMemoriesOfChat(sessionId?: string): Promise<Memory[]> {
    return this.find(MEMORIES, ...ofChat(sessionId));
  }

  /** Other memories of the character from the same time, of all chats. */
  findOverlapping({ id, characterId, minTimestamp, maxTimestamp }: Memory): Promise<Memory[]> {
    return this.find(
      MEMORIES,
      `WHERE SessionId NOT IN (?, ?) AND Id <> ? AND CharacterId = ? AND MaxTimestamp >= ? AND MinTimestamp <= ?`,
      ...BY_HAND,
      id,
      characterId,
      minTimestamp,
      maxTimestamp,
    );
  }

  countMemoriesOfChat(sessionId?: string): Promise<number> {
    return this.count(...ofChat(sessionId));
  }

  /** The newest first. With both `from` and `to`, only memories that overlap this time range. */
  findMemoriesByCharacterId(
    characterId: string,
    {
      offset = 0,
      limit = 10,
      from,
      to,
    }: { offset?: number; limit?: number; from?: number | null; to?: number | null } = {},
  ): Promise<Memory[]> {
    const range = from && to ? [from, to] : [];
    return this.find(
      MEMORIES,
      `WHERE CharacterId = ? ${range.length ? 'AND MaxTimestamp >= ? AND MinTimestamp <= ?' : ''}
       ORDER BY MaxTimestamp DESC LIMIT ? OFFSET ?`,
      characterId,
      ...range,
      limit,
      offset,
    );
  }

  findMemoriesWithKnowledgeGraphJSONByCharacterId(characterId: string, offset = 0, limit = 10): Promise<Memory[]> {
    return this.find(
      MEMORIES,
      `WHERE CharacterId = ? AND KnowledgeGraphJSON IS NOT NULL ORDER BY MaxTimestamp DESC LIMIT ? OFFSET ?`,
      characterId,
      limit,
      offset,
    );
  }

  /** The newest ones with a summary, from which the graph is built. Without a limit all of them. */
  findMemoriesWithoutKnowledgeGraphJSON(limit = -1): Promise<Memory[]> {
    const condition = 'WHERE Summary IS NOT NULL AND KnowledgeGraphJSON IS NULL ORDER BY Id DESC LIMIT ?';
    return this.find(MEMORIES, condition, limit);
  }

  findMemoriesWithoutSummary(limit = -1): Promise<Memory[]> {
    return this.find(MEMORIES, 'WHERE Summary IS NULL ORDER BY Id DESC LIMIT ?', limit);
  }

  findMemoriesWithoutRawTextEmbeddings(): Promise<Memory[]> {
    return this.find(MEMORIES, 'WHERE RawTextEmbeddingsCreated = 0');
  }

  findNewestWithoutVector(characterId: string, text: 'RawText' | 'Summary', limit: number): Promise<Memory[]> {
    return this.find(
      MEMORIES,
      `WHERE CharacterId = ? AND ${text}EmbeddingsCreated = 0 AND COALESCE(${text}, '') <> '' ORDER BY Id DESC LIMIT ?`,
      characterId,
      limit,
    );
  }

  findMemoriesWithoutSummaryEmbeddings(): Promise<Memory[]> {
    return this.find(MEMORIES, 'WHERE SummaryEmbeddingsCreated = 0');
  }

  /** Each character's first and last memory that has all its vectors. */
  findEndsOfVectors(): Promise<Memory[]> {
    const ends = ['MIN', 'MAX'].map(
      (end) => `SELECT ${end}(Id) FROM Memories
        WHERE RawTextEmbeddingsCreated = 1 AND SummaryEmbeddingsCreated = 1 GROUP BY CharacterId`,
    );
    return this.find(MEMORIES, `WHERE Id IN (${ends.join(' UNION ')})`);
  }

  /** The first result's `insertId` is the new memory's id. */
  insertMemory(memory: NewMemory): Promise<ResultSet[]> {
    return this.run(insertStatement(memory));
  }

  /** Replaces it in one transaction. The first result's `insertId` is the new memory's id. */
  replaceMemory(id: number, memory: NewMemory): Promise<ResultSet[]> {
    return this.db.batch([insertStatement(memory), { sql: 'DELETE FROM Memories WHERE Id = ?', values: [id] }]);
  }

  /** Up to when the chat has been turned into memories; 0 if it hasn't been. */
  findCollectedUntil(sessionId: string): Promise<number> {
    return this.number('SELECT CollectedUntil FROM CollectedChats WHERE SessionId = ?', sessionId);
  }

  /** The newest chats with messages that aren't part of a memory yet, without this one and without scenes. */
  async findChatsWithRest(without: string, limit: number): Promise<{ sessionId: string; characterId: string }[]> {
    const rows = await this.rows(
      `SELECT SessionId, Session.CharacterId FROM LatestMessages AS Latest
         LEFT JOIN CollectedChats AS Collected USING (SessionId) JOIN ChatHistoryGroup AS Session USING (SessionId)
       WHERE Session.CharacterId IS NOT NULL AND SessionId <> ? AND Latest.Timestamp > COALESCE(Collected.CollectedUntil, 0)
       ORDER BY Latest.Timestamp DESC LIMIT ?`,
      without,
      limit,
    );
    return rows.map((row) => ({ sessionId: row.SessionId, characterId: row.CharacterId }));
  }

  /** Stores the memories of a chat up to this time, in one transaction. */
  insertCollected(sessionId: string, until: number, memories: NewMemory[]): Promise<ResultSet[]> {
    return this.db.batch([
      ...memories.map(insertStatement),
      COLLECTED_CHATS.insert({ sessionId, collectedUntil: until }, 'INSERT OR REPLACE'),
    ]);
  }

  /** The memory that ends where the chat has been turned into memories so far. */
  findCollectedMemory(sessionId: string, until: number): Promise<Memory | null> {
    const condition = 'WHERE SessionId = ? AND MaxTimestamp = ? AND MinTimestamp < MaxTimestamp ORDER BY Id DESC';
    return this.findFirst(MEMORIES, condition, sessionId, until);
  }

  /** Stores the longer text of a chat's last memory, in one transaction. It must be summarised again. */
  extendCollected({ id, sessionId, rawText, maxTimestamp }: Memory): Promise<ResultSet[]> {
    return this.db.batch([
      MEMORIES.update(id, { rawText, maxTimestamp, summary: null, knowledgeGraphJSON: null }),
      COLLECTED_CHATS.insert({ sessionId, collectedUntil: maxTimestamp }, 'INSERT OR REPLACE'),
    ]);
  }

  updateMemory({
    id,
    summary,
    knowledgeGraphJSON,
    rawText,
    rawTextEmbeddingsCreated,
    summaryEmbeddingsCreated,
  }: Omit<Memory, 'sessionId' | 'minTimestamp' | 'maxTimestamp' | 'characterId' | 'frequency'>): Promise<ResultSet[]> {
    const changes = { summary, knowledgeGraphJSON, rawText, rawTextEmbeddingsCreated, summaryEmbeddingsCreated };
    return this.run(MEMORIES.update(id, changes));
  }

  /** Does nothing if the text has changed meanwhile. */
  markRawTextEmbedded(id: number, rawText: string): Promise<ResultSet[]> {
    return this.write('UPDATE Memories SET RawTextEmbeddingsCreated = 1 WHERE Id = ? AND RawText = ?', id, rawText);
  }

  markSummaryEmbedded(id: number, summary: string): Promise<ResultSet[]> {
    return this.write('UPDATE Memories SET SummaryEmbeddingsCreated = 1 WHERE Id = ? AND Summary = ?', id, summary);
  }

  /**
   * In one transaction. Deletes the summaries and knowledge graphs, which were made from the old texts, and memories that
   * have no text left, but not their vectors.
   */
  replaceRawTexts(memories: readonly { id: number; rawText: string }[]): Promise<ResultSet[]> {
    const isLeft = ({ rawText }: { rawText: string }) => rawText.trim() !== '';
    const emptied = memories.filter((memory) => !isLeft(memory)).map(({ id }) => id);
    return this.db.batch([
      // At once: that is five times as fast.
      { sql: `DELETE FROM Memories ${IS_LISTED}`, values: [JSON.stringify(emptied)] },
      ...memories
        .filter(isLeft)
        .map(({ id, rawText }) => MEMORIES.update(id, { rawText, summary: null, knowledgeGraphJSON: null })),
    ]);
  }

  /** Only for a memory without a summary: the user may have written one meanwhile. */
  addSummary(id: number, summary: string): Promise<ResultSet[]> {
    return this.write(
      `UPDATE Memories SET Summary = ?, KnowledgeGraphJSON = NULL
       WHERE Id = ? AND Summary IS NULL AND COALESCE(RawText, '') <> ''`,
      summary,
      id,
    );
  }

  addKnowledgeGraph(id: number, knowledgeGraphJSON: string): Promise<ResultSet[]> {
    return this.write(
      'UPDATE Memories SET KnowledgeGraphJSON = ? WHERE Id = ? AND KnowledgeGraphJSON IS NULL',
      knowledgeGraphJSON,
      id,
    );
  }

  /** Memories without raw text get their summary as raw text. */
  fillRawTexts(): Promise<ResultSet[]> {
    return this.write(
      `UPDATE Memories SET RawText = Summary WHERE COALESCE(RawText, '') = '' AND COALESCE(Summary, '') <> ''`,
    );
  }

  /** To be called before vectors are deleted. */
  unmarkVectors(of: { ids: readonly number[] } | { characterId: string }): Promise<ResultSet[]> {
    const [condition, value] =
      'ids' in of ? [IS_LISTED, JSON.stringify(of.ids)] : ['WHERE CharacterId = ?', of.characterId];
    return this.write(
      `UPDATE Memories SET RawTextEmbeddingsCreated = 0, SummaryEmbeddingsCreated = 0 ${condition}`,
      value,
    );
  }

  /** Existing chats will be turned into memories again. */
  async deleteAllMemories(): Promise<void> {
    await this.db.batch([...MEMORIES.deleteAll, { sql: 'DELETE FROM CollectedChats' }]);
  }

  async deleteAllMemoriesByCharacterId(characterId: string): Promise<void> {
    await this.db.batch(TEXTS.delete('WHERE CharacterId = ?', characterId));
  }

  /** Those without text, summary and knowledge graph. */
  deleteEmptyMemories(): Promise<ResultSet[]> {
    return this.write(
      `DELETE FROM Memories WHERE COALESCE(RawText, '') = '' AND COALESCE(Summary, '') = ''
         AND COALESCE(KnowledgeGraphJSON, '') = ''`,
    );
  }

  countMemories(): Promise<number> {
    return this.count('');
  }

  countMemoriesWithoutSummaries(): Promise<number> {
    return this.count('WHERE Summary IS NULL');
  }

  /** Of one character, or of all. */
  countMemoriesWithoutKnowledgeGraphJSON(characterId?: string): Promise<number> {
    const condition = 'WHERE KnowledgeGraphJSON IS NULL';
    return characterId ? this.count(`${condition} AND CharacterId = ?`, characterId) : this.count(condition);
  }

  countMemoriesWithoutRawTextEmbeddings(): Promise<number> {
    return this.count('WHERE RawTextEmbeddingsCreated = 0');
  }

  countMemoriesWithoutSummaryEmbeddings(): Promise<number> {
    return this.count('WHERE SummaryEmbeddingsCreated = 0');
  }

  /** The character's memories that match free text, the best first. */
  async fts5Search(query: string, characterId: string, limit = 10): Promise<FoundMemory[]> {
    const rows = await TEXTS.search(this.db, query, { column: 'CharacterId', id: characterId }, limit);
    return rows.map((row) => ({ ...MEMORIES.toRecord(row), highlight: row.highlight, relevance: row.relevance }));
  }

  /** Whether one of the character's memories contains this word, written in letters and digits only. */
  hasWord(characterId: string, word: string): Promise<boolean> {
    return TEXTS.hasWord(this.db, word, { column: 'CharacterId', id: characterId });
  }

  rebuildFTS5Index(): Promise<void> {
    return TEXTS.rebuild(this.db);
  }

  private count(condition: string, ...values: (string | number)[]): Promise<number> {
    return this.number(`SELECT COUNT(*) FROM Memories ${condition}`, ...values);
  }
}

/** For a JSON list of ids. */
const IS_LISTED = 'WHERE Id IN (SELECT value FROM json_each(?))';

const ofChat = (sessionId?: string): [condition: string, ...values: string[]] =>
  sessionId === undefined ? ['WHERE SessionId NOT IN (?, ?)', ...BY_HAND] : ['WHERE SessionId = ?', sessionId];

/** Writes only these fields: the record may also hold the id of the memory it replaces. */
function insertStatement(memory: NewMemory): Statement {
  const { sessionId, minTimestamp, maxTimestamp, summary, knowledgeGraphJSON, characterId, rawText } = memory;
  return MEMORIES.insert({
    sessionId,
    minTimestamp,
    maxTimestamp,
    summary,
    knowledgeGraphJSON,
    characterId,
    rawText,
  });
}
