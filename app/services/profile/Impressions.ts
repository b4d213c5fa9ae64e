import { createStore } from 'zustand/vanilla';
import type { Character } from '../../models/characters/Character.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import type { CharImpression } from '../database/CharImpressionTable.ts';
import { Database } from '../database/Database.ts';
import { dropImpression } from '../memory/dropImpression.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

interface ImpressionsState {
  /** Characters that have an impression of the user. */
  characters: Character[];
  impressions: CharImpression[];
  selected: Character | null;
}

/** What characters think of the user. */
export class Impressions {
  readonly state = createStore<ImpressionsState>(() => ({ characters: [], impressions: [], selected: null }));

  async read(): Promise<void> {
    try {
      const database = await Database.getInstance();
      const [{ visible }, impressions] = await Promise.all([readLibrary(), database.getAllCharImpressions()]);
      const writers = new Set(impressions.map(({ characterId }) => characterId));
      this.state.setState({ impressions, characters: visible.filter(({ id }) => writers.has(id)) });
    } catch (error) {
      console.error('The impressions could not be read:', messageOf(error));
    }
  }

  select(id: string): void {
    this.state.setState(({ characters }) => ({ selected: characters.find((one) => one.id === id) ?? null }));
  }

  /** Deletes the selected impression after a question. */
  async reset(): Promise<void> {
    const { selected } = this.state.getState();
    if (!selected) return;
    const { id, charCard } = selected;
    const question = "Are you sure you want to reset {{name}}'s impression of you?";
    if (!(await isConfirmed('Reset Impression', question, { text: 'Reset' }, { name: charCard.data.name }))) return;
    try {
      await dropImpression(id);
      this.state.setState(({ characters }) => ({
        selected: null,
        characters: characters.filter((one) => one.id !== id),
      }));
    } catch (error) {
      tellError(error);
    }
  }
}
