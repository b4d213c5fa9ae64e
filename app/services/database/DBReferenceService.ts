import type { ResultSet, Statement } from '../../../phone/ports/database.ts';
import { defineTable, flag } from './defineTable.ts';
import { FullTextIndex, type Match } from './FullTextIndex.ts';
import { type Connection, Repository } from './sql.ts';

export interface ReferenceDocument {
  id: number;
  /** Name of its file in the references folder. */
  relativePath: string;
  /** The name shown. */
  originalFilename: string;
}

export interface ProcessedReferenceDocument extends ReferenceDocument {
  /** All its texts have vectors. */
  embeddingsCreated: boolean;
  /** All its texts have vectors, and all summaries are written. */
  summary: boolean;
}

/**
 * Part of a document's text, or a summary of the two chunks below it. Ids rise with the level, so the summary of the whole
 * document has the highest one.
 */
export interface ReferenceChunk {
  id: number;
  referenceDocumentId: number;
  /** Null for a summary that isn't written yet. */
  content: string | null;
  leftChildId: number | null;
  rightChildId: number | null;
  embeddingsCreated: boolean;
}

/** A chunk that isn't stored yet. */
export interface NewChunk {
  content: string | null;
  /** Indexes, in the same list, of the one or two chunks below it. */
  children: number[];
}

export type FoundReferenceChunk = ReferenceChunk & Match;

const TEXTS = new FullTextIndex('ReferenceChunks', ['Content'], 'references');

export const DOCUMENTS = defineTable<ReferenceDocument>({
  name: 'ReferenceDocuments',
  title: 'reference documents',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    relativePath: 'RelativePath TEXT NOT NULL',
    originalFilename: { sql: 'OriginalFilename TEXT', toRecord: (stored) => stored ?? '' },
  },
});

export const CHUNKS = defineTable<ReferenceChunk>({
  name: 'ReferenceChunks',
  title: 'Reference chunks',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    referenceDocumentId: 'ReferenceDocumentId INTEGER NOT NULL',
    content: 'Content TEXT',
    leftChildId: 'LeftChildId INTEGER',
    rightChildId: 'RightChildId INTEGER',
    embeddingsCreated: flag('EmbeddingsCreated INTEGER DEFAULT 0'),
  },
  indexes: [
    'CREATE INDEX IF NOT EXISTS idx_leftchild ON ReferenceChunks (LeftChildId)',
    'CREATE INDEX IF NOT EXISTS idx_rightchild ON ReferenceChunks (RightChildId)',
    'CREATE INDEX IF NOT EXISTS idx_document ON ReferenceChunks (ReferenceDocumentId)',
    // For finding what is still to be done for a document.
    `CREATE INDEX IF NOT EXISTS idx_without_vector ON ReferenceChunks (ReferenceDocumentId)
     WHERE Content IS NOT NULL AND EmbeddingsCreated = 0`,
    'CREATE INDEX IF NOT EXISTS idx_without_text ON ReferenceChunks (ReferenceDocumentId) WHERE Content IS NULL',
  ],
  deleteAll: TEXTS.delete(),
});

/** Summaries to be written now: both chunks below have their text. */
const READY_TO_SUMMARISE = `ReferenceChunks AS Parent
  JOIN ReferenceChunks AS Lower ON Lower.Id = Parent.LeftChildId AND Lower.Content IS NOT NULL
  JOIN ReferenceChunks AS Higher ON Higher.Id = Parent.RightChildId AND Higher.Content IS NOT NULL
  WHERE Parent.Content IS NULL AND Parent.ReferenceDocumentId`;

/** A chunk above a single one has the same text, and no vector of its own. */
const HAS_VECTOR = 'EmbeddingsCreated = 1 AND (LeftChildId IS NULL OR RightChildId IS NOT NULL)';

export class DBReferenceService extends Repository {
  /** Makes the texts searchable. Needs their table. */
  static initDb(connection: Connection): Promise<void> {
    return TEXTS.create(connection);
  }

  getAllReferenceDocs(): Promise<ReferenceDocument[]> {
    return this.find(DOCUMENTS);
  }

  getAllReferenceChunks(): Promise<ReferenceChunk[]> {
    return this.find(CHUNKS);
  }

  async getAllProcessedReferenceDocs(): Promise<ProcessedReferenceDocument[]> {
    const rows = await this.rows(
      `SELECT *,
         NOT EXISTS (SELECT 1 FROM ReferenceChunks
           WHERE ReferenceDocumentId = Document.Id AND Content IS NOT NULL AND EmbeddingsCreated = 0) AS HasVectors,
         NOT EXISTS (SELECT 1 FROM ${READY_TO_SUMMARISE} = Document.Id) AS HasSummaries
       FROM ReferenceDocuments AS Document`,
    );
    return rows.map((row) => ({
      ...DOCUMENTS.toRecord(row),
      embeddingsCreated: row.HasVectors === 1,
      summary: row.HasVectors === 1 && row.HasSummaries === 1,
    }));
  }

  findReferenceById(id: number): Promise<ReferenceDocument | null> {
    return this.findFirst(DOCUMENTS, 'WHERE Id = ?', id);
  }

  getAllReferenceChunksByReferenceDocumentId(referenceDocumentId: number): Promise<ReferenceChunk[]> {
    return this.find(CHUNKS, 'WHERE ReferenceDocumentId = ?', referenceDocumentId);
  }

  /** The summary of the whole document, if all are written. */
  getLastReferenceChunkWithContentByReferenceDocumentId(referenceDocumentId: number): Promise<ReferenceChunk | null> {
    const condition = 'WHERE ReferenceDocumentId = ? AND Content IS NOT NULL ORDER BY Id DESC';
    return this.findFirst(CHUNKS, condition, referenceDocumentId);
  }

  /** A document of a single chunk is its own summary. */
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

  findReferenceChunkById(id: number): Promise<ReferenceChunk | null> {
    return this.findFirst(CHUNKS, 'WHERE Id = ?', id);
  }

  findLatestReferenceChunkByReferenceDocumentId(referenceDocumentId: number): Promise<ReferenceChunk | null> {
    return this.getLastReferenceChunkWithContentByReferenceDocumentId(referenceDocumentId);
  }

  async deleteReferenceChunksByReferenceDocumentId(referenceDocumentId: number): Promise<void> {
    await this.db.batch(deleteChunksOf(referenceDocumentId));
  }

  countChunksForReferenceDocumentId(referenceDocumentId: number): Promise<number> {
    return this.number('SELECT COUNT(*) FROM ReferenceChunks WHERE ReferenceDocumentId = ?', referenceDocumentId);
  }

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
    const rows = await this.rows(
      `SELECT Parent.* FROM ${READY_TO_SUMMARISE} = ? ORDER BY Parent.Id`,
      referenceDocumentId,
    );
    return rows.map(CHUNKS.toRecord);
  }

  /** If a level has an odd number of chunks, the last one's text is copied to the next level. */
  async takeOverSingleTexts(referenceDocumentId: number): Promise<void> {
    const text = '(SELECT Content FROM ReferenceChunks AS Child WHERE Child.Id = ReferenceChunks.LeftChildId)';
    const takeOver = `UPDATE ReferenceChunks SET Content = ${text}, EmbeddingsCreated = 1
       WHERE ReferenceDocumentId = ? AND Content IS NULL AND RightChildId IS NULL AND ${text} IS NOT NULL`;
    // Each round fills one more level.
    while ((await this.write(takeOver, referenceDocumentId))[0]?.rowsAffected);
  }

  async deleteAllReferences(): Promise<void> {
    await this.db.batch([...CHUNKS.deleteAll, ...DOCUMENTS.deleteAll]);
  }

  /** Gives the new document's id. */
  async insertReferenceDocument(relativePath: string, originalFilename: string): Promise<number> {
    return (await this.run(DOCUMENTS.insert({ relativePath, originalFilename })))[0]?.insertId ?? 0;
  }

  /** Stores the document with all its chunks, in one transaction. Gives its id. */
  async insertWholeDocument(relativePath: string, originalFilename: string, chunks: NewChunk[]): Promise<number> {
    const [inserted] = await this.db.batch([
      DOCUMENTS.insert({ relativePath, originalFilename }),
      ...insertChunks({ insertIdOf: 0 }, chunks, 1),
    ]);
    return inserted?.insertId ?? 0;
  }

  async replaceChunks(referenceDocumentId: number, chunks: NewChunk[]): Promise<void> {
    const deleting = deleteChunksOf(referenceDocumentId);
    await this.db.batch([...deleting, ...insertChunks(referenceDocumentId, chunks, deleting.length)]);
  }

  updateReferenceDocument(id: number, relativePath: string, originalFilename: string): Promise<ResultSet[]> {
    return this.run(DOCUMENTS.update(id, { relativePath, originalFilename }));
  }

  /** Gives the new chunk's id. */
  async insertReferenceChunk(
    referenceDocumentId: number,
    content: string | null,
    leftChildId: number | null = null,
    rightChildId: number | null = null,
  ): Promise<number> {
    const chunk = { referenceDocumentId, content, leftChildId, rightChildId };
    return (await this.run(CHUNKS.insert(chunk)))[0]?.insertId ?? 0;
  }

  updateReferenceChunkById({ id, ...changes }: Omit<ReferenceChunk, 'referenceDocumentId'>): Promise<ResultSet[]> {
    return this.run(CHUNKS.update(id, changes));
  }

  updateReferenceChunkContentById(
    id: number,
    content: string | null,
    embeddingsCreated: boolean,
  ): Promise<ResultSet[]> {
    return this.run(CHUNKS.update(id, { content, embeddingsCreated }));
  }

  /** Documents with missing summaries. */
  async findUnfinishedIds(): Promise<number[]> {
    const rows = await this.rows(
      'SELECT DISTINCT ReferenceDocumentId AS Id FROM ReferenceChunks WHERE Content IS NULL',
    );
    return rows.map(({ Id }) => Id);
  }

  findAllChunksWithoutEmbeddingsByReferenceId(referenceDocumentId: number): Promise<ReferenceChunk[]> {
    return this.find(
      CHUNKS,
      'WHERE ReferenceDocumentId = ? AND Content IS NOT NULL AND EmbeddingsCreated = 0',
      referenceDocumentId,
    );
  }

  /** The document's first and last chunk with a vector. */
  findEndsOfVectors(referenceDocumentId: number): Promise<ReferenceChunk[]> {
    const ends = ['MIN', 'MAX'].map(
      (end) => `SELECT ${end}(Id) FROM ReferenceChunks WHERE ReferenceDocumentId = ? AND ${HAS_VECTOR}`,
    );
    return this.find(CHUNKS, `WHERE Id IN (${ends.join(' UNION ')})`, referenceDocumentId, referenceDocumentId);
  }

  /** To be called when its vectors are lost. */
  unmarkVectors(referenceDocumentId: number): Promise<ResultSet[]> {
    return this.write(
      `UPDATE ReferenceChunks SET EmbeddingsCreated = 0 WHERE ReferenceDocumentId = ? AND ${HAS_VECTOR}`,
      referenceDocumentId,
    );
  }

  async deleteReferenceById(id: number): Promise<ResultSet[]> {
    const results = await this.db.batch([
      ...deleteChunksOf(id),
      { sql: 'DELETE FROM ReferenceDocuments WHERE Id = ?', values: [id] },
    ]);
    return results.slice(-1);
  }

  /** The document's chunks that match free text, the best first. */
  async fts5Search(query: string, referenceDocumentId: number, limit = 10): Promise<FoundReferenceChunk[]> {
    const rows = await TEXTS.search(this.db, query, { column: 'ReferenceDocumentId', id: referenceDocumentId }, limit);
    return rows.map((row) => ({
      ...CHUNKS.toRecord(row),
      highlight: row.highlight,
      relevance: row.relevance,
    }));
  }
}

const deleteChunksOf = (referenceDocumentId: number) =>
  TEXTS.delete('WHERE ReferenceDocumentId = ?', referenceDocumentId);

/** `before`: number of statements before these in their batch. */
function insertChunks(
  referenceDocumentId: number | { insertIdOf: number },
  chunks: NewChunk[],
  before: number,
): Statement[] {
  return chunks.map(({ content, children: [left, right] }) => {
    const idOf = (place: number | undefined) => (place === undefined ? null : { insertIdOf: before + place });
    return {
      sql: 'INSERT INTO ReferenceChunks (ReferenceDocumentId, Content, LeftChildId, RightChildId) VALUES (?, ?, ?, ?)',
      values: [referenceDocumentId, content, idOf(left), idOf(right)],
    };
  });
}
