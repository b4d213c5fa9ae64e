/*
 * Lists the stored quick prompts and edits one at a time. `edit` copies an action into `edited`,
 * `change` updates that copy and its draft, and saving or deleting goes through `store`, which
 * writes to the database before it touches the list. The original is kept beside the copy, so that
 * a draft is restored only for the action it was made from. Call `load` first, as it supplies the
 * list, the characters and the default character.
 */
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
import { UnsavedDraft } from '../utils/UnsavedDraft.ts';
import { areObjectsEqual } from '../utils/values.ts';
import { NEW_ACTION, unsavedPromptKey } from './unsavedPrompt.ts';

interface QuickPromptsState {
  /** Stored actions, without the built-in ones. */
  actions: QuickAction[];
  /** The default character comes first. */
  characters: Character[];
  defaultCharacterId: string;
  /** The action in the open editor. */
  edited: QuickAction | null;
}

/**
 * The content of a draft. `original` shows later whether the action is still the one that was
 * edited.
 */
interface Unfinished {
  original: QuickAction;
  edited: QuickAction;
}

const SHORT = 100;

/** Removes the placeholder for the selected text. */
export const shortenPrompt = (prompt: string) => truncate(prompt.replace('{{context}}', '').trim(), SHORT);

/** Lists and edits the quick prompts for shared texts and open chats. */
export class QuickPrompts {
  readonly state = createStore<QuickPromptsState>(() => ({
    actions: [],
    characters: [],
    defaultCharacterId: VEYRA.id,
    edited: null,
  }));
  /**
   * `edit` replaces this with a draft under the key of the opened action.
   */
  private unsaved = new UnsavedDraft(unsavedPromptKey(NEW_ACTION));
  /** The action before it was edited. */
  private original = NEW_ACTION;
  private isBusy = false;
  /**
   * Used only to find pictures; the characters to choose from are in the state.
   */
  private visible: readonly Character[] = [];

  async load(): Promise<void> {
    const defaultCharacterId = await UserService.getDefaultCharIdSetting();
    const { visible, offered } = await readLibrary();
    const isDefault = ({ id }: Character) => id === defaultCharacterId;
    // The default character gets 1 and the others 0, so it moves to the front. The sort is stable
    // and keeps the order of the rest.
    const characters = offered.toSorted((a, b) => Number(isDefault(b)) - Number(isDefault(a)));
    this.visible = visible;
    // Set before the database is read, so the characters don't wait for the actions.
    this.state.setState({ defaultCharacterId, characters });
    this.state.setState({ actions: await (await Database.getInstance()).getAllQuickActions() });
  }

  /** Picture of the character that answers. If it was deleted or is hidden, that of the assistant. */
  pictureOf({ characterId }: QuickAction): string {
    const { defaultCharacterId } = this.state.getState();
    // An action without a character uses the default one. If that id isn't visible either, VEYRA
    // steps in.
    return (this.visible.find(({ id }) => id === (characterId ?? defaultCharacterId)) ?? VEYRA).imageName;
  }

  /** Opens the editor. Offers to restore unsaved changes of the same action. */
  async edit(original = NEW_ACTION): Promise<void> {
    const { defaultCharacterId } = this.state.getState();
    // Everything up to the question happens before the first await, so a caller may use `change`
    // without waiting for `edit`.
    this.original = original;
    this.unsaved = new UnsavedDraft(unsavedPromptKey(original), 'unsaved_quick_prompt');
    // The default character is filled in only here. `original` stays as it was passed, because the
    // draft is compared with it.
    this.state.setState({ edited: { ...original, characterId: original.characterId ?? defaultCharacterId } });
    const left = await this.unsaved.offerToRestore((json) => {
      const unfinished: Unfinished = JSON.parse(json);
      // If the action has changed since the draft was written, the old text no longer belongs to
      // it and isn't offered.
      return areObjectsEqual(unfinished.original, original) ? unfinished.edited : null;
    });
    // Another action may have been opened while the question was waiting; its text must not be
    // overwritten. If the editor was closed, `change` does nothing.
    if (left && this.original === original) this.change(left);
  }

  change(changes: Partial<QuickAction>): void {
    const { edited } = this.state.getState();
    if (!edited) return;
    // The draft stores the whole action, not just the changes, so it can be restored in one step.
    const changed: Unfinished = { original: this.original, edited: { ...edited, ...changes } };
    this.state.setState({ edited: changed.edited });
    this.unsaved.save(() => changed);
  }

  /** Stores unsaved changes for the next visit. */
  closeEditor = (): void => {
    void this.unsaved.flush();
    this.state.setState({ edited: null });
  };

  /** An edited built-in action is stored as a new one. */
  async saveQuickAction(): Promise<void> {
    const { edited } = this.state.getState();
    if (!edited) return;
    // Empty instructions are stored as null.
    const action = { ...edited, instructions: edited.instructions || null };
    // Only an action without an id can be dropped as empty; a stored one is updated even if all
    // its texts were removed. The chosen character doesn't count as content.
    if (!action.id && ![action.title, action.prompt, action.instructions ?? ''].some(isVisible)) {
      this.state.setState({ edited: null });
      return this.unsaved.delete();
    }
    await this.store(t('Error saving quick prompt'), async (database, actions) => {
      if (action.id) {
        await database.updateQuickAction(action);
        // Replaces the action in place, so the list keeps its order.
        return actions.map((one) => (one.id === action.id ? action : one));
      }
      const { title, prompt, instructions, characterId } = action;
      const [inserted] = await database.insertQuickAction(title, prompt, instructions, characterId);
      // The action had no id of its own until now. It needs the one of its row, or the next save
      // would insert it again.
      return [...actions, { ...action, id: inserted?.insertId as number }];
    });
  }

  async deleteQuickAction(): Promise<void> {
    const id = this.state.getState().edited?.id;
    if (!id) return tell('Error', 'Cannot delete a default quick prompt');
    const question = 'Delete "{{name}}"? This action cannot be undone.';
    // The question names the title from before editing, not the one being typed.
    if (
      !(await isConfirmed(
        'Delete Quick Prompt',
        question,
        { text: 'Delete', style: 'destructive' },
        { name: this.original.title },
      ))
    )
      return;
    await this.store(t('Error deleting quick prompt'), async (database, actions) => {
      await database.deleteQuickActionById(id);
      return actions.filter((one) => one.id !== id);
    });
  }

  /** Changes the database, then updates the list and closes the editor. Ignores a second press. */
  private async store(
    failure: string,
    write: (database: Database, actions: QuickAction[]) => Promise<QuickAction[]>,
  ): Promise<void> {
    // The flag is set without an await in between, so two quick presses can't both write.
    if (this.isBusy) return;
    this.isBusy = true;
    try {
      // If the write fails, the lines below are skipped: list, editor and draft stay, and the user
      // can try again.
      const actions = await write(await Database.getInstance(), this.state.getState().actions);
      this.state.setState({ actions, edited: null });
      await this.unsaved.delete();
    } catch (error) {
      tell(failure, messageOf(error));
    } finally {
      // Also runs after a failure; otherwise every later save or deletion would be ignored.
      this.isBusy = false;
    }
  }
}
