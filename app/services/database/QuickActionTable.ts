import type { ResultSet } from '../../../phone/ports/database.ts';
import { defineTable } from './defineTable.ts';
import { Repository } from './sql.ts';

export interface QuickAction {
  /** 0 for a built-in template, which is never stored. */
  id: number;
  title: string;
  /** May hold "{{context}}". */
  prompt: string;
  instructions: string | null;
  /** Null for the default character. */
  characterId: string | null;
}

export const QUICK_ACTIONS = defineTable<QuickAction>({
  name: 'QuickActions',
  title: 'quick prompts',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    title: 'Title TEXT NOT NULL',
    prompt: 'Prompt TEXT NOT NULL',
    instructions: 'Instructions TEXT',
    characterId: 'CharacterId TEXT',
  },
});

export class QuickActionTable extends Repository {
  getAllQuickActions(): Promise<QuickAction[]> {
    return this.find(QUICK_ACTIONS);
  }

  insertQuickAction(
    title: string,
    prompt: string,
    instructions: string | null,
    characterId: string | null,
  ): Promise<ResultSet[]> {
    return this.run(QUICK_ACTIONS.insert({ title, prompt, instructions, characterId }));
  }

  updateQuickAction({ id, ...changes }: QuickAction): Promise<ResultSet[]> {
    return this.run(QUICK_ACTIONS.update(id, changes));
  }

  deleteQuickActionById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM QuickActions WHERE Id = ?', id);
  }
}
