/*
 * Keeps the state of a page on which the user picks a character, pages through its memories and
 * opens, edits or deletes one. `init` comes first, as it loads the characters and settings that
 * the rest relies on. Saving, deleting and ingesting end in `refresh`, which selects the character
 * again, and so returns to the first page, closes the open cluster and renews the counts. Answers
 * from the database are only shown if character and page are still the chosen ones.
 */
import { createStore } from 'zustand/vanilla';
import type { FetchStatus } from '../../../../phone/ports/fetch.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { readLibrary } from '../../characters/getAllCharacters.ts';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';
import { Ingestion } from './Ingestion.ts';
import { MemorySettings } from './MemorySettings.ts';

const PAGE_SIZE = 5;

interface MemoryBrowserState {
  /** All that a visit begins with is there, or has failed. */
  hasLoaded: boolean;
  /** Characters with memories come first. */
  characters: readonly Character[];
  selected: Character | null;
  /** A page of the selected character's memories, newest first; null until they are loaded. */
  memories: readonly Memory[] | null;
  /**
   * Counts from 0.
   */
  page: number;
  /**
   * 0 if the character has no memories or they aren't loaded yet.
   */
  pageCount: number;
  /** Changes with the character's memories, so that graphs reload them. */
  edition: number;
  /**
   * The opened memory. Its id is 0 while it is new and unsaved.
   */
  cluster: Memory | null;
  isEditing: boolean;
  /**
   * Set once the user has confirmed, and blocks another deletion until this one is over.
   */
  isDeleting: boolean;
  background: FetchStatus;
}

/** Shows, edits and deletes the memories of characters. A cluster is one memory with its graph. */
export class MemoryBrowser {
  readonly state = createStore<MemoryBrowserState>(() => ({
    hasLoaded: false,
    characters: [],
    selected: null,
    memories: null,
    page: 0,
    pageCount: 0,
    edition: 0,
    cluster: null,
    isEditing: false,
    isDeleting: false,
    background: 'available',
  }));
  readonly settings = new MemorySettings();
  readonly ingestion = new Ingestion();

  /** Selects the character, if one is given. */
  async init(characterId?: string): Promise<void> {
    try {
      const { MEMORY } = await Database.getInstance();
      const [{ visible: characters }, remembering, background] = await Promise.all([
        readLibrary(),
        MEMORY.findCharacterIds(),
        phone.fetch.status(),
        this.settings.load(),
      ]);
      // Can only be read now, as `settings.load` above has to finish first.
      const { disabled } = this.settings.values;
      this.state.setState({ background, characters: inOrder(characters, remembering, disabled) });
      // Without an id the selection stays as it is, which `ingest` relies on.
      if (characterId) await this.selectCharacter(characters.find(({ id }) => id === characterId) ?? null);
    } catch (error) {
      tell('Error', 'Error initializing LTM: {{error}}', { error });
    }
    // Also reached after a failure, so `hasLoaded` is set in either case.
    await this.ingestion.updateCounts();
    this.state.setState({ hasLoaded: true });
  }

  choose(id: string): void {
    void this.selectCharacter(this.state.getState().characters.find((one) => one.id === id) ?? null);
  }

  async selectCharacter(selected: Character | null): Promise<void> {
    const { selected: before, edition } = this.state.getState();
    // For the same character the old memories stay until the new ones are loaded, so that the page doesn't jump.
    const isOther = before?.id !== selected?.id;
    // Raising `edition` even for the same character tells graphs that the memories may have
    // changed. `cluster` is cleared because it may have been replaced or deleted.
    this.state.setState({
      selected,
      edition: edition + 1,
      cluster: null,
      page: 0,
      ...(isOther && { memories: null, pageCount: 0 }),
    });
    if (selected) await this.loadMemoriesForCharacter(0, selected);
  }

  async loadMemoriesForCharacter(page: number, character: Character): Promise<void> {
    // Set before loading, so that the check below can tell whether this page is still wanted.
    this.state.setState({ page });
    try {
      const { MEMORY } = await Database.getInstance();
      const [memories, count] = await Promise.all([
        MEMORY.findMemoriesByCharacterId(character.id, { offset: page * PAGE_SIZE, limit: PAGE_SIZE }),
        MEMORY.countMemoriesByCharacterId(character.id),
      ]);
      const now = this.state.getState();
      // Someone who goes to page 1 and quickly on to page 2 may get the answer for page 1 last. It
      // is dropped, as `page` is 2 by then.
      if (now.selected !== character || now.page !== page) return;
      this.state.setState({ memories, pageCount: Math.ceil(count / PAGE_SIZE) });
    } catch (error) {
      tellError(error);
    }
  }

  async goToPage(page: number): Promise<void> {
    const { selected } = this.state.getState();
    if (selected) await this.loadMemoriesForCharacter(page, selected);
  }

  selectCluster(cluster: Memory | undefined): void {
    this.state.setState({ cluster: cluster ?? null });
  }

  ingest(): Promise<void> {
    return this.ingestion.ingest(async () => {
      // An ingest may give a character its first memories, so the characters are sorted anew
      // before the selected one is reloaded.
      await this.init();
      await this.refresh();
    });
  }

  /**
   * Opens an empty memory of the present moment in the editor. Nothing is stored until it is saved
   * there; id 0 makes the editor insert it.
   */
  addCluster(): void {
    const { selected } = this.state.getState();
    if (!selected) return;
    const now = Date.now();
    this.editCluster({
      id: 0,
      characterId: selected.id,
      knowledgeGraphJSON: '[]',
      summary: '',
      minTimestamp: now,
      maxTimestamp: now,
      sessionId: 'none',
      frequency: 0,
      rawText: '',
      rawTextEmbeddingsCreated: false,
      summaryEmbeddingsCreated: false,
    });
  }

  editCluster(cluster: Memory): void {
    this.state.setState({ cluster, isEditing: true });
  }

  onCancelEditCluster(): void {
    const { cluster } = this.state.getState();
    // A new memory that wasn't saved is dropped.
    this.state.setState({ isEditing: false, cluster: cluster?.id ? cluster : null });
  }

  async onSaveCluster(): Promise<void> {
    this.state.setState({ isEditing: false });
    // An edited memory is stored under a new id, so the old list and the opened cluster no longer
    // fit.
    await this.refresh();
  }

  async deleteCluster(memory: Memory): Promise<void> {
    await this.remove(
      'Delete Cluster',
      'Are you sure you want to delete this cluster? This action cannot be undone.',
      () => LongTermMemoryService.forget(memory),
    );
  }

  async deleteAllMemoriesForThisCharacter(): Promise<void> {
    const { selected } = this.state.getState();
    if (!selected) return;
    // `selected` was read before the question, so the memories of that character are deleted even
    // if another one is chosen meanwhile.
    await this.remove(
      'Delete All Memories for this Character',
      'Are you sure you want to delete all long-term memories for this character? This action cannot be undone.',
      () => LongTermMemoryService.forgetAllByCharacterId(selected.id),
    );
  }

  /**
   * Asks, deletes and reloads. The page is also reloaded after an error, since some of the
   * memories may be gone already.
   */
  private async remove(title: string, question: string, forget: () => Promise<void>): Promise<void> {
    if (this.state.getState().isDeleting) return;
    if (!(await isConfirmed(title, question, { text: 'Yes' }))) return;
    this.state.setState({ isDeleting: true });
    try {
      await forget();
    } catch (error) {
      tellError(error);
    }
    this.state.setState({ isDeleting: false });
    await this.refresh();
  }

  /** Reloads the memories of the selected character. */
  private async refresh(): Promise<void> {
    // Selecting the same character again keeps the old memories visible until the new ones arrive.
    await this.selectCharacter(this.state.getState().selected);
    void this.ingestion.updateCounts();
  }
}

function inOrder(characters: readonly Character[], remembering: readonly string[], disabled: readonly string[]) {
  // Memories weigh more than the switch: 0 with memories, 1 with memories but disabled, 2 without
  // memories, 3 without and disabled. Equal ranks keep their order, as the sort is stable.
  const rank = ({ id }: Character) => (remembering.includes(id) ? 0 : 2) + (disabled.includes(id) ? 1 : 0);
  return characters.toSorted((a, b) => rank(a) - rank(b));
}
