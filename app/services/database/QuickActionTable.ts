import type { ResultSet } from '../../../phone/ports/database.ts';
import { type Columns, fromRow, insertInto, Repository, toValues, update } from './sql.ts';

export interface QuickAction {
  /** 0 for a built-in template, which is never stored. */
  id: number;
  title: string;
  /** May hold "{{context}}". */
  prompt: string;
  instructions: string | null;
  /** None means the default character. */
  characterId: string | null;
}

const QUICK_ACTION: Columns<QuickAction> = {
  id: 'Id',
  title: 'Title',
  prompt: 'Prompt',
  instructions: 'Instructions',
  characterId: 'CharacterId',
};

export class QuickActionTable extends Repository {
  async getAllQuickActions(): Promise<QuickAction[]> {
    return (await this.rows('SELECT * FROM QuickActions')).map((row) => fromRow(QUICK_ACTION, row));
  }

  insertQuickAction(
    title: string,
    prompt: string,
    instructions: string | null,
    characterId: string | null,
  ): Promise<ResultSet[]> {
    const values = { Title: title, Prompt: prompt, Instructions: instructions, CharacterId: characterId };
    return this.run(insertInto('QuickActions', values));
  }

  updateQuickAction({ id, ...changes }: QuickAction): Promise<ResultSet[]> {
    const { id: _, ...columns } = QUICK_ACTION;
    return this.run(update('QuickActions', id, toValues(columns, changes)));
  }

  deleteQuickActionById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM QuickActions WHERE Id = ?', id);
  }
}
