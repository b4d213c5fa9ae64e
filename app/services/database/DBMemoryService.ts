import type { ResultSet, Row, Statement } from '../../../phone/ports/database.ts';
import { FullTextIndex, type Match } from './FullTextIndex.ts';
import { type ImportStatement, importStatements } from './importing.ts';
import { type Columns, type Connection, fromRow, insertInto, Repository, toValues, update } from './sql.ts';

/** A stretch of a conversation as one character remembers it, or a fact stored by hand. */
export interface Memory {
  /** 0 until it is stored. */
  id: number;
  /** A chat session, or a marker such as "remember-text" or "none". */
  sessionId: string;
  /** Times of the oldest and the newest message covered. */
  minTimestamp: number;
  maxTimestamp: number;
  /** None until it is summarised. */
  summary: string | null;
  /** None until it is built; "[]" when there was nothing to build. */
  knowledgeGraphJSON: string | null;
  characterId: string | null;
  frequency: number;
  rawText: string | null;
  rawTextEmbeddingsCreated: boolean;
  summaryEmbeddingsCreated: boolean;
}

export type FoundMemory = Memory & Match;

export type NewMemory = Omit<Memory, 'id' | 'frequency' | 'rawTextEmbeddingsCreated' | 'summaryEmbeddingsCreated'>;

const MEMORY: Columns<Memory> = {
  id: 'Id',
  sessionId: 'SessionId',
  minTimestamp: 'MinTimestamp',
  maxTimestamp: 'MaxTimestamp',
  summary: 'Summary',
  knowledgeGraphJSON: 'KnowledgeGraphJSON',
  characterId: 'CharacterId',
  frequency: 'Frequency',
  rawText: 'RawText',
  rawTextEmbeddingsCreated: 'RawTextEmbeddingsCreated',
  summaryEmbeddingsCreated: 'SummaryEmbeddingsCreated',
};

const TABLE = [
  `CREATE TABLE IF NOT EXISTS Memories (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    SessionId TEXT NOT NULL,
    MinTimestamp INTEGER NOT NULL,
    MaxTimestamp INTEGER NOT NULL,
    Summary TEXT,
    KnowledgeGraphJSON TEXT,
    CharacterId TEXT,
    Frequency INTEGER DEFAULT 0,
    RawText TEXT,
    RawTextEmbeddingsCreated INTEGER DEFAULT 0,
    SummaryEmbeddingsCreated INTEGER DEFAULT 0
  )`,
  'CREATE INDEX IF NOT EXISTS Memories_MaxTimestamp_Index ON Memories (MaxTimestamp)',
  'CREATE INDEX IF NOT EXISTS Memories_Summary_Null_Index ON Memories (Id) WHERE Summary IS NULL',
  `CREATE INDEX IF NOT EXISTS Memories_KnowledgeGraphJSON_Null_Index ON Memories (Id)
    WHERE KnowledgeGraphJSON IS NULL`,
];

/** What a single fact covers is one moment: only a stretch of a conversation takes time. */
const NEWEST_STRETCHES = `
  SELECT SessionId, MAX(MaxTimestamp) AS CollectedUntil FROM Memories
  WHERE MinTimestamp < MaxTimestamp GROUP BY SessionId`;

/** Up to when each chat has become memories: deleted ones don't come back. An older database learns it from those left. */
const COLLECTED_CHATS = [
  `CREATE TABLE IF NOT EXISTS CollectedChats AS ${NEWEST_STRETCHES}`,
  'CREATE UNIQUE INDEX IF NOT EXISTS CollectedChats_SessionId_Index ON CollectedChats (SessionId)',
];

export const FORGET_COLLECTED: Statement = { sql: 'DELETE FROM CollectedChats' };

const TEXTS = new FullTextIndex('Memories', ['Summary', 'KnowledgeGraphJSON', 'RawText'], 'memories');

export class DBMemoryService extends Repository {
  static async initDb(connection: Connection): Promise<void> {
    const statements = [...TABLE, ...COLLECTED_CHATS].map((sql) => ({ sql }));
    await Promise.all([connection.batch(statements), TEXTS.create(connection)]);
  }

  mapRowToMemory(row: Row): Memory {
    return {
      ...fromRow(MEMORY, row),
      rawTextEmbeddingsCreated: row.RawTextEmbeddingsCreated === 1,
      summaryEmbeddingsCreated: row.SummaryEmbeddingsCreated === 1,
    };
  }

  findLatestMemoryBySessionId(sessionId: string): Promise<Memory | null> {
    return this.one('WHERE SessionId = ? ORDER BY MaxTimestamp DESC LIMIT 1', sessionId);
  }

  /** The steps that replace the whole table. Memories without owner or content stay out. */
  importData(memories: Memory[]): ImportStatement[] {
    const inserts = importStatements('Importing memories', memories, (memory) => {
      const hasContent = memory.rawText || memory.summary || memory.knowledgeGraphJSON;
      if (!memory.characterId || !hasContent) return undefined;
      return insertInto('Memories', {
        ...toValues(MEMORY, memory),
        Frequency: memory.frequency ?? 0,
        RawTextEmbeddingsCreated: memory.rawTextEmbeddingsCreated ? 1 : 0,
        SummaryEmbeddingsCreated: memory.summaryEmbeddingsCreated ? 1 : 0,
      });
    });
    return [
      { sql: 'DELETE FROM Memories' },
      ...inserts,
      FORGET_COLLECTED,
      { sql: `INSERT INTO CollectedChats ${NEWEST_STRETCHES}` },
    ];
  }

  getAllMemories(): Promise<Memory[]> {
    return this.many('');
  }

  async findCharacterIds(): Promise<string[]> {
    const rows = await this.rows('SELECT DISTINCT CharacterId FROM Memories WHERE CharacterId IS NOT NULL');
    return rows.map((row) => String(row.CharacterId));
  }

  countMemoriesByCharacterId(characterId: string): Promise<number> {
    return this.count('WHERE CharacterId = ?', characterId);
  }

  findMemoryById(id: number): Promise<Memory | null> {
    return this.one('WHERE Id = ?', id);
  }

  async findIdsByCharacterId(characterId: string): Promise<number[]> {
    const rows = await this.rows('SELECT Id FROM Memories WHERE CharacterId = ?', characterId);
    return rows.map(({ Id }) => Id);
  }

  /** The newest first; the time range counts only with both ends. */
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
    return this.many(
      `WHERE CharacterId = ? ${range.length ? 'AND MaxTimestamp BETWEEN ? AND ?' : ''}
       ORDER BY MaxTimestamp DESC LIMIT ? OFFSET ?`,
      characterId,
      ...range,
      limit,
      offset,
    );
  }

  findMemoriesWithKnowledgeGraphJSONByCharacterId(characterId: string, offset = 0, limit = 10): Promise<Memory[]> {
    return this.many(
      `WHERE CharacterId = ? AND KnowledgeGraphJSON IS NOT NULL ORDER BY MaxTimestamp DESC LIMIT ? OFFSET ?`,
      characterId,
      limit,
      offset,
    );
  }

  /** Only those that have the summary it is built from. */
  findMemoriesWithoutKnowledgeGraphJSON(): Promise<Memory[]> {
    return this.many('WHERE Summary IS NOT NULL AND KnowledgeGraphJSON IS NULL');
  }

  findMemoriesWithoutSummary(): Promise<Memory[]> {
    return this.many('WHERE Summary IS NULL');
  }

  findMemoriesWithoutRawTextEmbeddings(): Promise<Memory[]> {
    return this.many('WHERE RawTextEmbeddingsCreated = 0');
  }

  findMemoriesWithoutSummaryEmbeddings(): Promise<Memory[]> {
    return this.many('WHERE SummaryEmbeddingsCreated = 0');
  }

  /** Of each character the first and the last memory of which all vectors were made. */
  findEndsOfVectors(): Promise<Memory[]> {
    const ends = ['MIN', 'MAX'].map(
      (end) => `SELECT ${end}(Id) FROM Memories
        WHERE RawTextEmbeddingsCreated = 1 AND SummaryEmbeddingsCreated = 1 GROUP BY CharacterId`,
    );
    return this.many(`WHERE Id IN (${ends.join(' UNION ')})`);
  }

  /** The first result's `insertId` is the new memory's id. */
  insertMemory(memory: NewMemory): Promise<ResultSet[]> {
    return this.run(insertStatement(memory));
  }

  /** The new one in and the old one out: never neither, never both. Like `insertMemory`, it gives the new one's id. */
  replaceMemory(id: number, memory: NewMemory): Promise<ResultSet[]> {
    return this.db.batch([insertStatement(memory), { sql: 'DELETE FROM Memories WHERE Id = ?', values: [id] }]);
  }

  /** Up to when the chat has become memories; 0 when it hasn't. */
  findCollectedUntil(sessionId: string): Promise<number> {
    return this.number('SELECT CollectedUntil FROM CollectedChats WHERE SessionId = ?', sessionId);
  }

  /** What a chat has become up to this time: all of it or nothing. */
  insertCollected(sessionId: string, until: number, memories: NewMemory[]): Promise<ResultSet[]> {
    return this.db.batch([
      ...memories.map(insertStatement),
      insertInto('CollectedChats', { SessionId: sessionId, CollectedUntil: until }, 'INSERT OR REPLACE'),
    ]);
  }

  updateMemory({
    id,
    ...changes
  }: Omit<Memory, 'sessionId' | 'minTimestamp' | 'maxTimestamp' | 'characterId' | 'frequency'>): Promise<ResultSet[]> {
    const { summary, knowledgeGraphJSON, rawText, rawTextEmbeddingsCreated, summaryEmbeddingsCreated } = MEMORY;
    const columns = { summary, knowledgeGraphJSON, rawText, rawTextEmbeddingsCreated, summaryEmbeddingsCreated };
    return this.run(update('Memories', id, toValues(columns, changes)));
  }

  /** Each of these changes one thing, and only while the memory is what it was made from. */
  markRawTextEmbedded(id: number, rawText: string): Promise<ResultSet[]> {
    return this.write('UPDATE Memories SET RawTextEmbeddingsCreated = 1 WHERE Id = ? AND RawText = ?', id, rawText);
  }

  markSummaryEmbedded(id: number, summary: string): Promise<ResultSet[]> {
    return this.write('UPDATE Memories SET SummaryEmbeddingsCreated = 1 WHERE Id = ? AND Summary = ?', id, summary);
  }

  /** For a memory without one: what the user has written meanwhile stays. */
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

  /** A memory without raw text takes its summary for it. */
  fillRawTexts(): Promise<ResultSet[]> {
    return this.write(
      `UPDATE Memories SET RawText = Summary WHERE COALESCE(RawText, '') = '' AND COALESCE(Summary, '') <> ''`,
    );
  }

  /** Their vectors are about to go. */
  unmarkVectors(condition: { id: number } | { characterId: string }): Promise<ResultSet[]> {
    const [column, value] = 'id' in condition ? ['Id', condition.id] : ['CharacterId', condition.characterId];
    return this.write(
      `UPDATE Memories SET RawTextEmbeddingsCreated = 0, SummaryEmbeddingsCreated = 0 WHERE ${column} = ?`,
      value as string | number,
    );
  }

  unmarkSummaryVector(id: number): Promise<ResultSet[]> {
    return this.write('UPDATE Memories SET SummaryEmbeddingsCreated = 0 WHERE Id = ?', id);
  }

  deleteAllMemories(): Promise<ResultSet[]> {
    return this.write('DELETE FROM Memories');
  }

  deleteAllMemoriesByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM Memories WHERE CharacterId = ?', characterId);
  }

  /** Those without text, summary and knowledge graph. */
  deleteEmptyMemories(): Promise<ResultSet[]> {
    return this.write(
      `DELETE FROM Memories WHERE COALESCE(RawText, '') = '' AND COALESCE(Summary, '') = ''
         AND COALESCE(KnowledgeGraphJSON, '') = ''`,
    );
  }

  /** Its vectors stay. */
  deleteMemoryById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM Memories WHERE Id = ?', id);
  }

  countMemories(): Promise<number> {
    return this.count('');
  }

  countMemoriesWithoutSummaries(): Promise<number> {
    return this.count('WHERE Summary IS NULL');
  }

  /** With or without a summary. */
  countMemoriesWithoutKnowledgeGraphJSON(): Promise<number> {
    return this.count('WHERE KnowledgeGraphJSON IS NULL');
  }

  countMemoriesWithoutRawTextEmbeddings(): Promise<number> {
    return this.count('WHERE RawTextEmbeddingsCreated = 0');
  }

  countMemoriesWithoutSummaryEmbeddings(): Promise<number> {
    return this.count('WHERE SummaryEmbeddingsCreated = 0');
  }

  /** The character's memories that free text brings to mind, the best first. */
  async fts5Search(query: string, characterId: string, limit = 10): Promise<FoundMemory[]> {
    const rows = await TEXTS.search(this.db, query, { column: 'CharacterId', id: characterId }, limit);
    return rows.map((row) => ({ ...this.mapRowToMemory(row), highlight: row.highlight, relevance: row.relevance }));
  }

  rebuildFTS5Index(): Promise<void> {
    return TEXTS.rebuild(this.db);
  }

  private async many(condition: string, ...values: (string | number)[]): Promise<Memory[]> {
    const rows = await this.rows(`SELECT * FROM Memories ${condition}`, ...values);
    return rows.map((row) => this.mapRowToMemory(row));
  }

  private async one(condition: string, ...values: (string | number)[]): Promise<Memory | null> {
    return (await this.many(condition, ...values))[0] ?? null;
  }

  private count(condition: string, ...values: (string | number)[]): Promise<number> {
    return this.number(`SELECT COUNT(*) FROM Memories ${condition}`, ...values);
  }
}

function insertStatement(memory: NewMemory): Statement {
  const { sessionId, minTimestamp, maxTimestamp, summary, knowledgeGraphJSON, characterId, rawText } = MEMORY;
  const columns = { sessionId, minTimestamp, maxTimestamp, summary, knowledgeGraphJSON, characterId, rawText };
  return insertInto('Memories', toValues(columns, memory));
}
