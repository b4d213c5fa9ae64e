import { createStore } from 'zustand/vanilla';
import type { UserCharacterV2 } from '../../database/DBCharacterService.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { UnfinishedWork } from '../../utils/UnfinishedWork.ts';
import { parseTavernCard } from '../characterCards.ts';
import {
  type CharacterEditorState,
  type CharacterValues,
  type EditorTab,
  NEW_CHARACTER,
} from './CharacterEditorState.ts';
import { type UnsavedCharacter, unsavedKey } from './unsavedCharacter.ts';

export type Translate = (text: string) => string;

/** The values of one open editor, and who set them. */
export class EditorCore {
  readonly state = createStore<CharacterEditorState>(() => NEW_CHARACTER);
  private readonly changed = new Set<keyof CharacterValues>();
  /** Moods and other names whose picture was chosen or taken away here. */
  private readonly changedExpressions = new Set<string>();

  /** The row as it was read. What has no control here is written back as it was. */
  stored: UserCharacterV2 | null = null;
  /** The character's id on the hub. */
  personalityHubId: number | null = null;

  readonly unsaved: UnfinishedWork;
  /** Of a new character that is being stored. */
  private mark: string | undefined;

  /** An id of 0 stands for a new character. */
  constructor(
    public characterId: number,
    readonly translate: Translate,
  ) {
    this.unsaved = new UnfinishedWork(unsavedKey(characterId));
  }

  /** Whoever is cut off now finds what was stored. */
  async keepMark(mark: string): Promise<void> {
    this.mark = mark;
    this.unsaved.keep(() => this.changes());
    await this.unsaved.flush();
  }

  /** By the user's hand: what is read from now on leaves these values alone. */
  change(values: Partial<CharacterValues>): void {
    for (const key of Object.keys(values)) this.changed.add(key as keyof CharacterValues);
    this.state.setState(values);
    this.unsaved.keep(() => this.changes());
  }

  private changes(): UnsavedCharacter {
    const { mark } = this;
    const state = this.state.getState();
    return { ...pick(state, this.changed), expressions: pick(state.expressions, this.changedExpressions), mark };
  }

  /** As they were stored. */
  fill(values: Partial<CharacterValues>): void {
    const untouched = Object.entries(values).filter(([key]) => !this.changed.has(key as keyof CharacterValues));
    this.state.setState(Object.fromEntries(untouched));
  }

  /** The texts of a card, stored with the character or brought in by the user. */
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
      this.state.setState({ nameError: `Couldn't parse tavern card: ${messageOf(error)}` });
    }
  }

  changeExpressions(pictures: CharacterValues['expressions']): void {
    for (const key of Object.keys(pictures)) this.changedExpressions.add(key);
    this.state.setState(({ expressions }) => ({ expressions: { ...expressions, ...pictures } }));
    this.unsaved.keep(() => this.changes());
  }

  /** The addresses of the stored pictures. */
  fillExpressions(stored: Readonly<Record<string, string>>): void {
    const untouched = Object.entries(stored).filter(([key]) => !this.changedExpressions.has(key));
    const pictures = Object.fromEntries(untouched.map(([key, uri]) => [key, { uri }]));
    this.state.setState(({ expressions }) => ({ expressions: { ...expressions, ...pictures } }));
  }

  /** What a save has to write; all others lie where they were. */
  expressionsToSave(): CharacterValues['expressions'] {
    return pick(this.state.getState().expressions, this.changedExpressions);
  }

  showTop(activeTab: EditorTab): void {
    this.state.setState(({ timesToTop }) => ({ activeTab, timesToTop: timesToTop + 1 }));
  }

  /** The cause stays as it is. */
  tell(title: string, message: string, cause = ''): void {
    tell(this.translate(title), this.translate(message) + cause);
  }
}

const pick = <All extends object>(all: All, keys: Set<keyof All>) =>
  Object.fromEntries([...keys].map((key) => [key, all[key]])) as Partial<All>;
