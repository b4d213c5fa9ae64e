import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import type { UserCharacterV2 } from '../../database/DBCharacterService.ts';
import { translateError } from '../../utils/alerts.ts';
import { UnsavedDraft } from '../../utils/UnsavedDraft.ts';
import { parseTavernCard } from '../characterCards.ts';
import {
  type CharacterEditorState,
  type CharacterValues,
  type EditorTab,
  NEW_CHARACTER,
} from './CharacterEditorState.ts';
import { type UnsavedCharacter, unsavedKey } from './unsavedCharacter.ts';

/** The values of the editor, and which of them the user has changed. */
export class EditorCore {
  readonly state = createStore<CharacterEditorState>(() => NEW_CHARACTER);
  private readonly changed = new Set<keyof CharacterValues>();
  /** Expressions whose picture the user has chosen or removed. */
  private readonly changedExpressions = new Set<string>();

  /** The stored row. Values that the editor doesn't show are saved unchanged. */
  stored: UserCharacterV2 | null = null;
  /** The character's id on the hub. */
  personalityHubId: number | null = null;

  readonly unsaved: UnsavedDraft;
  /** Finds a new character again after a crash. See `saveCharacter`. */
  private mark: string | undefined;

  /** An id of 0 stands for a new character. */
  constructor(public characterId: number) {
    this.unsaved = new UnsavedDraft(unsavedKey(characterId));
  }

  /** Stores the mark before a new character is saved. */
  async keepMark(mark: string): Promise<void> {
    this.mark = mark;
    this.unsaved.save(() => this.changes());
    await this.unsaved.flush();
  }

  /** Sets values that the user has changed. `fill` won't replace them. */
  change(values: Partial<CharacterValues>): void {
    for (const key of Object.keys(values)) this.changed.add(key as keyof CharacterValues);
    this.state.setState(values);
    this.unsaved.save(() => this.changes());
  }

  private changes(): UnsavedCharacter {
    const { mark } = this;
    const state = this.state.getState();
    return { ...pick(state, this.changed), expressions: pick(state.expressions, this.changedExpressions), mark };
  }

  /** Sets loaded values, except those that the user has changed. */
  fill(values: Partial<CharacterValues>): void {
    const untouched = Object.entries(values).filter(([key]) => !this.changed.has(key as keyof CharacterValues));
    this.state.setState(Object.fromEntries(untouched));
  }

  /** Fills in the texts of a card: the stored one, or one that the user imports. */
  fillVariablesFromTavernCardString(json: string, from: 'storage' | 'user'): void {
    try {
      const { data } = parseTavernCard(json);
      const {
        name,
        description,
        personality,
        scenario,
        creator,
        source = '',
        alternate_greetings,
        tags,
        unused,
      } = data;
      const texts = { name, description, personality, scenario, creator, source, unused };
      const values = { ...texts, greetings: alternate_greetings, tags: tags.join(',') };
      if (from === 'storage') {
        this.fill(values);
      } else {
        this.change(values);
        this.state.setState({ nameError: null, descriptionError: null });
      }
    } catch (error) {
      const nameError = t("Couldn't parse tavern card: {{error}}", { error: translateError(error) });
      this.state.setState({ nameError });
    }
  }

  changeExpressions(pictures: CharacterValues['expressions']): void {
    for (const key of Object.keys(pictures)) this.changedExpressions.add(key);
    this.state.setState(({ expressions }) => ({ expressions: { ...expressions, ...pictures } }));
    this.unsaved.save(() => this.changes());
  }

  /** Like `fill`, with the addresses of the stored pictures. */
  fillExpressions(stored: Readonly<Record<string, string>>): void {
    const untouched = Object.entries(stored).filter(([key]) => !this.changedExpressions.has(key));
    const pictures = Object.fromEntries(untouched.map(([key, uri]) => [key, { uri }]));
    this.state.setState(({ expressions }) => ({ expressions: { ...expressions, ...pictures } }));
  }

  /** The changed expressions. The others are stored already. */
  expressionsToSave(): CharacterValues['expressions'] {
    return pick(this.state.getState().expressions, this.changedExpressions);
  }

  showTop(activeTab: EditorTab): void {
    this.state.setState(({ scrollToTopCount }) => ({ activeTab, scrollToTopCount: scrollToTopCount + 1 }));
  }
}

const pick = <All extends object>(all: All, keys: Set<keyof All>) =>
  Object.fromEntries([...keys].map((key) => [key, all[key]])) as Partial<All>;
