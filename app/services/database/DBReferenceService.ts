import type { ResultSet, Row, Statement } from '../../../phone/ports/database.ts';
import { FullTextIndex, type Match } from './FullTextIndex.ts';
import { type ImportStatement, importStatements } from './importing.ts';
import { type Columns, type Connection, fromRow, insertInto, Repository, toValues, update } from './sql.ts';

export interface ReferenceDocument {
  id: number;
  /** Its file in the references folder. */
  relativePath: string;
  /** The name shown. */
  originalFilename: string;
}

export interface ProcessedReferenceDocument extends ReferenceDocument {
  /** Every text has its vector. */
  embeddingsCreated: boolean;
  /** So it has, and no summary is left to write. */
  summary: boolean;
}

/**
 * A piece of a document's text, or a summary of two pieces below it. Pieces come first; each level is complete before
 * the next, so the summary of the whole document has the highest id.
 */
export interface ReferenceChunk {
  id: number;
  referenceDocumentId: number;
  /** None for a summary still to be written. */
  content: string | null;
  leftChildId: number | null;
  rightChildId: number | null;
  /** Its text has its vector. */
  embeddingsCreated: boolean;
}

/** A chunk before it has an id. */
export interface NewChunk {
  content: string | null;
  /** Places in the list of the one or two below it. */
  children: number[];
}

export type FoundReferenceChunk = ReferenceChunk & Match;

const DOCUMENT: Columns<ReferenceDocument> = {
  id: 'Id',
  relativePath: 'RelativePath',
  originalFilename: 'OriginalFilename',
};

const CHUNK: Columns<ReferenceChunk> = {
  id: 'Id',
  referenceDocumentId: 'ReferenceDocumentId',
  content: 'Content',
  leftChildId: 'LeftChildId',
  rightChildId: 'RightChildId',
  embeddingsCreated: 'EmbeddingsCreated',
};

const TABLES = [
  `CREATE TABLE IF NOT EXISTS ReferenceDocuments (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    RelativePath TEXT NOT NULL,
    OriginalFilename TEXT
  )`,
  `CREATE TABLE IF NOT EXISTS ReferenceChunks (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    ReferenceDocumentId INTEGER NOT NULL,
    Content TEXT,
    LeftChildId INTEGER,
    RightChildId INTEGER,
    EmbeddingsCreated INTEGER DEFAULT 0
  )`,
  'CREATE INDEX IF NOT EXISTS idx_leftchild ON ReferenceChunks (LeftChildId)',
  'CREATE INDEX IF NOT EXISTS idx_rightchild ON ReferenceChunks (RightChildId)',
  'CREATE INDEX IF NOT EXISTS idx_document ON ReferenceChunks (ReferenceDocumentId)',
  // Small, and whatever is still to be done for a document is found at once.
  `CREATE INDEX IF NOT EXISTS idx_without_vector ON ReferenceChunks (ReferenceDocumentId)
   WHERE Content IS NOT NULL AND EmbeddingsCreated = 0`,
  'CREATE INDEX IF NOT EXISTS idx_without_text ON ReferenceChunks (ReferenceDocumentId) WHERE Content IS NULL',
];

const TEXTS = new FullTextIndex('ReferenceChunks', ['Content'], 'references');

/** Statements of a batch in front of those that insert chunks. */
const BEFORE_CHUNKS = 1;

/** Summaries still to be written whose two parts have their text. */
const IN_NEED = `ReferenceChunks AS Parent
  JOIN ReferenceChunks AS Lower ON Lower.Id = Parent.LeftChildId AND Lower.Content IS NOT NULL
  JOIN ReferenceChunks AS Higher ON Higher.Id = Parent.RightChildId AND Higher.Content IS NOT NULL
  WHERE Parent.Content IS NULL AND Parent.ReferenceDocumentId`;

const DELETE_ALL: Statement[] = [{ sql: 'DELETE FROM ReferenceChunks' }, { sql: 'DELETE FROM ReferenceDocuments' }];

export class DBReferenceService extends Repository {
  static async initDb(connection: Connection): Promise<void> {
    await Promise.all([connection.batch(TABLES.map((sql) => ({ sql }))), TEXTS.create(connection)]);
  }

  mapRowToReference(row: Row): ReferenceDocument {
    return { id: row.Id, relativePath: row.RelativePath ?? '', originalFilename: row.OriginalFilename ?? '' };
  }

  mapRowToReferenceChunk(row: Row): ReferenceChunk {
    return { ...fromRow(CHUNK, row), embeddingsCreated: row.EmbeddingsCreated === 1 };
  }

  /** The steps that replace both tables. */
  importData(documents: ReferenceDocument[], chunks: ReferenceChunk[]): ImportStatement[] {
    return [
      ...DELETE_ALL,
      ...importStatements('Importing reference documents', documents, (document) =>
        insertInto('ReferenceDocuments', toValues(DOCUMENT, document)),
      ),
      ...importStatements('Importing Reference chunks', chunks, (chunk) =>
        insertInto('ReferenceChunks', {
          ...toValues(CHUNK, chunk),
          EmbeddingsCreated: chunk.embeddingsCreated === true ? 1 : 0,
        }),
      ),
    ];
  }

  async getAllReferenceDocs(): Promise<ReferenceDocument[]> {
    return (await this.rows('SELECT * FROM ReferenceDocuments')).map((row) => this.mapRowToReference(row));
  }

  getAllReferenceChunks(): Promise<ReferenceChunk[]> {
    return this.chunks('');
  }

  /** With what has been done for them. */
  async getAllProcessedReferenceDocs(): Promise<ProcessedReferenceDocument[]> {
    const rows = await this.rows(
      `SELECT *,
         NOT EXISTS (SELECT 1 FROM ReferenceChunks
           WHERE ReferenceDocumentId = Document.Id AND Content IS NOT NULL AND EmbeddingsCreated = 0) AS HasVectors,
         NOT EXISTS (SELECT 1 FROM ${IN_NEED} = Document.Id) AS HasSummaries
       FROM ReferenceDocuments AS Document`,
    );
    return rows.map((row) => ({
      ...this.mapRowToReference(row),
      embeddingsCreated: row.HasVectors === 1,
      summary: row.HasVectors === 1 && row.HasSummaries === 1,
    }));
  }

  async findReferenceById(id: number): Promise<ReferenceDocument | null> {
    const row = await this.row('SELECT * FROM ReferenceDocuments WHERE Id = ?', id);
    return row && this.mapRowToReference(row);
  }

  getAllReferenceChunksByReferenceDocumentId(referenceDocumentId: number): Promise<ReferenceChunk[]> {
    return this.chunks('WHERE ReferenceDocumentId = ?', referenceDocumentId);
  }

  /** The summary of the whole document, once there is one. */
  async getLastReferenceChunkWithContentByReferenceDocumentId(
    referenceDocumentId: number,
  ): Promise<ReferenceChunk | null> {
    const condition = 'WHERE ReferenceDocumentId = ? AND Content IS NOT NULL ORDER BY Id DESC LIMIT 1';
    return (await this.chunks(condition, referenceDocumentId))[0] ?? null;
  }

  /** A text of a single chunk is its own summary. */
  async findOverallSummary(referenceDocumentId: number): Promise<string | null> {
    const row = await this.row(
      `SELECT Content FROM ReferenceChunks AS Chunk
       WHERE ReferenceDocumentId = ? AND Content IS NOT NULL AND (RightChildId IS NOT NULL OR NOT EXISTS (
         SELECT 1 FROM ReferenceChunks AS Other
         WHERE Other.ReferenceDocumentId = Chunk.ReferenceDocumentId AND Other.Id <> Chunk.Id))
       ORDER BY Id DESC LIMIT 1`,
      referenceDocumentId,
    );
    return row?.Content ?? null;
  }

  async findReferenceChunkById(id: number): Promise<ReferenceChunk | null> {
    return (await this.chunks('WHERE Id = ?', id))[0] ?? null;
  }

  findLatestReferenceChunkByReferenceDocumentId(referenceDocumentId: number): Promise<ReferenceChunk | null> {
    return this.getLastReferenceChunkWithContentByReferenceDocumentId(referenceDocumentId);
  }

  deleteReferenceChunksByReferenceDocumentId(referenceDocumentId: number): Promise<ResultSet[]> {
    return this.run(deleteChunksOf(referenceDocumentId));
  }

  countChunksForReferenceDocumentId(referenceDocumentId: number): Promise<number> {
    return this.number('SELECT COUNT(*) FROM ReferenceChunks WHERE ReferenceDocumentId = ?', referenceDocumentId);
  }

  /** 0 once every text of the document has its vector. */
  countChunksWithoutEmbeddingsForReferenceDocumentId(referenceDocumentId: number): Promise<number> {
    return this.number(
      `SELECT COUNT(*) FROM ReferenceChunks
       WHERE ReferenceDocumentId = ? AND Content IS NOT NULL AND EmbeddingsCreated = 0`,
      referenceDocumentId,
    );
  }

  async getReferenceChunksInNeedOfProcessingByReferenceDocumentId(
    referenceDocumentId: number,
  ): Promise<ReferenceChunk[]> {
    const rows = await this.rows(`SELECT Parent.* FROM ${IN_NEED} = ? ORDER BY Parent.Id`, referenceDocumentId);
    return rows.map((row) => this.mapRowToReferenceChunk(row));
  }

  /** Where a level has an odd number of texts, the last goes on to the next level as it is. */
  async takeOverSingleTexts(referenceDocumentId: number): Promise<void> {
    const text = '(SELECT Content FROM ReferenceChunks AS Child WHERE Child.Id = ReferenceChunks.LeftChildId)';
    const takeOver = `UPDATE ReferenceChunks SET Content = ${text}, EmbeddingsCreated = 1
       WHERE ReferenceDocumentId = ? AND Content IS NULL AND RightChildId IS NULL AND ${text} IS NOT NULL`;
    // Each time one level higher.
    while ((await this.write(takeOver, referenceDocumentId))[0]?.rowsAffected);
  }

  async deleteAllReferences(): Promise<void> {
    await this.db.batch(DELETE_ALL);
  }

  /** Gives the new document's id. */
  async insertReferenceDocument(relativePath: string, originalFilename: string): Promise<number> {
    const values = { RelativePath: relativePath, OriginalFilename: originalFilename };
    return (await this.run(insertInto('ReferenceDocuments', values)))[0]?.insertId ?? 0;
  }

  /** The document with all its chunks, or nothing at all. Gives its id. */
  async insertWholeDocument(relativePath: string, originalFilename: string, chunks: NewChunk[]): Promise<number> {
    const values = { RelativePath: relativePath, OriginalFilename: originalFilename };
    const [inserted] = await this.db.batch([
      insertInto('ReferenceDocuments', values),
      ...insertChunks({ insertIdOf: 0 }, chunks),
    ]);
    return inserted?.insertId ?? 0;
  }

  async replaceChunks(referenceDocumentId: number, chunks: NewChunk[]): Promise<void> {
    await this.db.batch([deleteChunksOf(referenceDocumentId), ...insertChunks(referenceDocumentId, chunks)]);
  }

  updateReferenceDocument(id: number, relativePath: string, originalFilename: string): Promise<ResultSet[]> {
    return this.run(
      update('ReferenceDocuments', id, { RelativePath: relativePath, OriginalFilename: originalFilename }),
    );
  }

  /** Gives the new chunk's id. */
  async insertReferenceChunk(
    referenceDocumentId: number,
    content: string | null,
    leftChildId: number | null = null,
    rightChildId: number | null = null,
  ): Promise<number> {
    const { id: _, embeddingsCreated: _default, ...columns } = CHUNK;
    const values = toValues(columns, { referenceDocumentId, content, leftChildId, rightChildId });
    return (await this.run(insertInto('ReferenceChunks', values)))[0]?.insertId ?? 0;
  }

  updateReferenceChunkById({ id, ...changes }: Omit<ReferenceChunk, 'referenceDocumentId'>): Promise<ResultSet[]> {
    const { id: _, referenceDocumentId: _owner, ...columns } = CHUNK;
    return this.run(update('ReferenceChunks', id, toValues(columns, changes)));
  }

  updateReferenceChunkContentById(
    id: number,
    content: string | null,
    embeddingsCreated: boolean,
  ): Promise<ResultSet[]> {
    return this.run(update('ReferenceChunks', id, { Content: content, EmbeddingsCreated: embeddingsCreated }));
  }

  findAllChunksWithoutEmbeddingsByReferenceId(referenceDocumentId: number): Promise<ReferenceChunk[]> {
    return this.chunks(
      'WHERE ReferenceDocumentId = ? AND Content IS NOT NULL AND EmbeddingsCreated = 0',
      referenceDocumentId,
    );
  }

  async deleteReferenceById(id: number): Promise<ResultSet[]> {
    const results = await this.db.batch([
      deleteChunksOf(id),
      { sql: 'DELETE FROM ReferenceDocuments WHERE Id = ?', values: [id] },
    ]);
    return results.slice(-1);
  }

  /** The document's passages that free text brings to mind, the best first. */
  async fts5Search(query: string, referenceDocumentId: number, limit = 10): Promise<FoundReferenceChunk[]> {
    const rows = await TEXTS.search(this.db, query, { column: 'ReferenceDocumentId', id: referenceDocumentId }, limit);
    return rows.map((row) => ({
      ...this.mapRowToReferenceChunk(row),
      highlight: row.highlight,
      relevance: row.relevance,
    }));
  }

  private async chunks(condition: string, ...values: number[]): Promise<ReferenceChunk[]> {
    const rows = await this.rows(`SELECT * FROM ReferenceChunks ${condition}`, ...values);
    return rows.map((row) => this.mapRowToReferenceChunk(row));
  }
}

function deleteChunksOf(referenceDocumentId: number): Statement {
  return { sql: 'DELETE FROM ReferenceChunks WHERE ReferenceDocumentId = ?', values: [referenceDocumentId] };
}

function insertChunks(referenceDocumentId: number | { insertIdOf: number }, chunks: NewChunk[]): Statement[] {
  return chunks.map(({ content, children: [left, right] }) => {
    const idOf = (place: number | undefined) => (place === undefined ? null : { insertIdOf: BEFORE_CHUNKS + place });
    return {
      sql: 'INSERT INTO ReferenceChunks (ReferenceDocumentId, Content, LeftChildId, RightChildId) VALUES (?, ?, ?, ?)',
      values: [referenceDocumentId, content, idOf(left), idOf(right)],
    };
  });
}
