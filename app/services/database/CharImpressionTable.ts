import type { ResultSet } from '../../../phone/ports/database.ts';
import { defineTable } from './defineTable.ts';
import { Repository } from './sql.ts';

/** What a character has written about the user. */
export interface CharImpression {
  characterId: string;
  impression: string;
  maxTimestamp: number;
}

export const IMPRESSIONS = defineTable<CharImpression>({
  name: 'CharImpressions',
  title: 'character impressions',
  columns: {
    characterId: 'CharacterId TEXT PRIMARY KEY',
    impression: 'Impression TEXT NOT NULL',
    maxTimestamp: 'MaxTimestamp INTEGER NOT NULL',
  },
});

export class CharImpressionTable extends Repository {
  getAllCharImpressions(): Promise<CharImpression[]> {
    return this.find(IMPRESSIONS);
  }

  findImpressionByCharacterId(characterId: string): Promise<CharImpression | null> {
    return this.findFirst(IMPRESSIONS, 'WHERE CharacterId = ?', characterId);
  }

  insertOrUpdateImpression(characterId: string, impression: string, maxTimestamp: number): Promise<ResultSet[]> {
    return this.run(IMPRESSIONS.insert({ characterId, impression, maxTimestamp }, 'INSERT OR REPLACE'));
  }

  deleteAllCharImpressions(): Promise<ResultSet[]> {
    return this.write('DELETE FROM CharImpressions');
  }

  deleteCharImpressionByCharacterId(characterId: string): Promise<ResultSet[]> {
    return this.write('DELETE FROM CharImpressions WHERE CharacterId = ?', characterId);
  }
}
