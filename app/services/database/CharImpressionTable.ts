import type { ResultSet } from '../../../phone/ports/database.ts';
import { type Columns, fromRow, insertInto, Repository, toValues } from './sql.ts';

/** What a character has written about the user. */
export interface CharImpression {
  characterId: string;
  impression: string;
  maxTimestamp: number;
}

const IMPRESSION: Columns<CharImpression> = {
  characterId: 'CharacterId',
  impression: 'Impression',
  maxTimestamp: 'MaxTimestamp',
};

export class CharImpressionTable extends Repository {
  async getAllCharImpressions(): Promise<CharImpression[]> {
    return (await this.rows('SELECT * FROM CharImpressions')).map((row) => fromRow(IMPRESSION, row));
  }

  async findImpressionByCharacterId(characterId: string): Promise<CharImpression | null> {
    const row = await this.row('SELECT * FROM CharImpressions WHERE CharacterId = ?', characterId);
    return row && fromRow(IMPRESSION, row);
  }

  insertOrUpdateImpression(characterId: string, impression: string, maxTimestamp: number): Promise<ResultSet[]> {
    const values = toValues(IMPRESSION, { characterId, impression, maxTimestamp });
    return this.run(insertInto('CharImpressions', values, 'INSERT OR REPLACE'));
  }

  deleteCharImpressionByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM CharImpressions WHERE CharacterId = ?', characterId);
  }
}
