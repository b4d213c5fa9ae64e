import { createStore } from 'zustand/vanilla';
import { t } from '../../i18n/translation.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import type { QuickAction } from '../database/QuickActionTable.ts';
import { UserService } from '../settings/UserService.ts';
import { isConfirmed, tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { isVisible, truncate } from '../utils/text.ts';
import { UnfinishedWork } from '../utils/UnfinishedWork.ts';
import { areObjectsEqual } from '../utils/values.ts';

interface QuickPromptsState {
  /** The stored ones; the templates never change. */
  actions: QuickAction[];
  /** The default one first. */
  characters: Character[];
  defaultCharacterId: string;
  /** What the open editor holds. */
  edited: QuickAction | null;
}

interface Unfinished {
  original: QuickAction;
  edited: QuickAction;
}

const NEW_ACTION: QuickAction = { id: 0, title: '', prompt: '', instructions: null, characterId: null };
const SHORT = 100;

/** Without the place of the text to work on. */
export const shortenPrompt = (prompt: string) => truncate(prompt.replace('{{context}}', '').trim(), SHORT);

/** The prompts for shared texts and open chats, and the one that is being edited. */
export class QuickPrompts {
  readonly state = createStore<QuickPromptsState>(() => ({
    actions: [],
    characters: [],
    defaultCharacterId: VEYRA.id,
    edited: null,
  }));
  private readonly unsaved = new UnfinishedWork('unsaved_quick_prompt');
  /** What the open editor began with. */
  private original = NEW_ACTION;
  private isBusy = false;
  private everybody: readonly Character[] = [];

  async load(): Promise<void> {
    const defaultCharacterId = await UserService.getDefaultCharIdSetting();
    const { everybody, offered } = await readLibrary();
    const isDefault = ({ id }: Character) => id === defaultCharacterId;
    const characters = offered.toSorted((a, b) => Number(isDefault(b)) - Number(isDefault(a)));
    this.everybody = everybody;
    this.state.setState({ defaultCharacterId, characters });
    this.state.setState({ actions: await (await Database.getInstance()).getAllQuickActions() });
  }

  /** Whoever answers; the assistant's picture where nobody does any more. */
  pictureOf({ characterId }: QuickAction): string {
    const { defaultCharacterId } = this.state.getState();
    return (this.everybody.find(({ id }) => id === (characterId ?? defaultCharacterId)) ?? VEYRA).imageName;
  }

  /** Offers what was left unsaved of the same action. */
  async edit(original = NEW_ACTION): Promise<void> {
    const { defaultCharacterId } = this.state.getState();
    this.original = original;
    this.state.setState({ edited: { ...original, characterId: original.characterId ?? defaultCharacterId } });
    const left = await this.unsaved.offer((json) => {
      const unfinished: Unfinished = JSON.parse(json);
      return areObjectsEqual(unfinished.original, original) ? unfinished.edited : null;
    });
    if (left && this.original === original) this.change(left);
  }

  change(changes: Partial<QuickAction>): void {
    const { edited } = this.state.getState();
    if (!edited) return;
    const changed: Unfinished = { original: this.original, edited: { ...edited, ...changes } };
    this.state.setState({ edited: changed.edited });
    this.unsaved.keep(() => changed);
  }

  /** What isn't saved waits for the next visit. */
  closeEditor = (): void => {
    void this.unsaved.flush();
    this.state.setState({ edited: null });
  };

  /** An edited template becomes an action of its own. */
  async saveQuickAction(): Promise<void> {
    const { edited } = this.state.getState();
    if (!edited) return;
    const action = { ...edited, instructions: edited.instructions || null };
    if (!action.id && ![action.title, action.prompt, action.instructions ?? ''].some(isVisible)) {
      this.state.setState({ edited: null });
      return this.unsaved.forget();
    }
    await this.store(t('Error saving quick prompt'), async (database, actions) => {
      if (action.id) {
        await database.updateQuickAction(action);
        return actions.map((one) => (one.id === action.id ? action : one));
      }
      const { title, prompt, instructions, characterId } = action;
      const [inserted] = await database.insertQuickAction(title, prompt, instructions, characterId);
      return [...actions, { ...action, id: inserted?.insertId as number }];
    });
  }

  async deleteQuickAction(): Promise<void> {
    const id = this.state.getState().edited?.id;
    if (!id) return tell(t('Error'), t('Cannot delete a default quick prompt'));
    const question = t('Delete "{{name}}"? This action cannot be undone.', { name: this.original.title });
    if (!(await isConfirmed(t('Delete Quick Prompt'), question, { text: 'Delete', style: 'destructive' }))) return;
    await this.store(t('Error deleting quick prompt'), async (database, actions) => {
      await database.deleteQuickActionById(id);
      return actions.filter((one) => one.id !== id);
    });
  }

  /** The list follows the database, and the editor closes once both agree. A second press meanwhile does nothing. */
  private async store(
    failure: string,
    write: (database: Database, actions: QuickAction[]) => Promise<QuickAction[]>,
  ): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    try {
      const actions = await write(await Database.getInstance(), this.state.getState().actions);
      this.state.setState({ actions, edited: null });
      await this.unsaved.forget();
    } catch (error) {
      tell(failure, messageOf(error));
    } finally {
      this.isBusy = false;
    }
  }
}
