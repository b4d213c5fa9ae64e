/*
 * Holds the graph and summary of one memory as editable state and stores the result in place of
 * the old memory. Each edit runs through `change`, which updates the state and hands an unsaved
 * draft to `UnsavedDraft`. `open` brings such a draft back, `close` writes out what is pending,
 * and `save` or `discard` deletes it. A memory with id 0 isn't stored yet, so saving it inserts a
 * row instead of replacing one.
 */
import { createStore } from 'zustand/vanilla';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { isVisible } from '../../utils/text.ts';
import { UnsavedDraft } from '../../utils/UnsavedDraft.ts';
import { withSummary } from '../correct.ts';
import { forgetMany } from '../forget.ts';
import { forgetTextOf } from '../forgetText.ts';
import { remember } from '../remember.ts';
import { type UnfinishedCluster, unfinishedClusterKey } from '../unfinishedCluster.ts';
import { type KnowledgeGraphEdge, readKnowledgeGraph } from './readKnowledgeGraph.ts';

interface ClusterEditorState {
  edges: readonly KnowledgeGraphEdge[];
  summary: string;
  isSaving: boolean;
}

/** Edits a memory, or creates one. */
export class ClusterEditor {
  readonly state;
  private readonly unsaved: UnsavedDraft;

  constructor(private readonly memory: Memory) {
    this.state = createStore<ClusterEditorState>(() => ({
      edges: readKnowledgeGraph(memory.knowledgeGraphJSON, 'Error parsing knowledge graph: '),
      summary: memory.summary ?? '',
      isSaving: false,
    }));
    const { id, characterId } = memory;
    this.unsaved = new UnsavedDraft(unfinishedClusterKey(characterId, id), `unsaved_cluster_${characterId}`);
  }

  /** Call `close` whenever the editor is left. */
  async open(): Promise<void> {
    const left = await this.unsaved.offerToRestore((json) => {
      // A draft is taken only if id and start time both match; null refuses it.
      const unfinished: UnfinishedCluster = JSON.parse(json);
      const { memoryId, minTimestamp } = this.unfinished();
      return unfinished.memoryId === memoryId && unfinished.minTimestamp === minTimestamp ? unfinished : null;
    });
    // Goes through `change`, so the restored values count as unsaved again until they are saved or
    // discarded.
    if (left) this.change({ edges: left.edges, summary: left.summary });
  }

  /** Keeps unsaved changes for the next time. */
  close(): Promise<void> {
    return this.unsaved.flush();
  }

  /** Drops the changes. */
  discard(): Promise<void> {
    return this.unsaved.delete();
  }

  /**
   * An arrow function, so it can be handed on as a callback without losing `this`. The empty row
   * is harmless, as `store` leaves out rows without visible text.
   */
  readonly addRelationship = (): void => {
    const { edges } = this.state.getState();
    this.change({ edges: [...edges, { subject: '', relationship: '', object: '' }] });
  };

  /**
   * `row` is the index in the current edges, so the rows behind a deleted one move up by one.
   */
  deleteRelationship(row: number): void {
    const { edges } = this.state.getState();
    this.change({ edges: edges.filter((_, i) => i !== row) });
  }

  editRelationshipSubject(row: number, subject: string): void {
    this.edit(row, { subject });
  }

  editRelationshipRelation(row: number, relationship: string): void {
    this.edit(row, { relationship });
  }

  editRelationshipObject(row: number, object: string): void {
    this.edit(row, { object });
  }

  /**
   * Copies the list and the edited row instead of writing into them, so the previous state stays
   * as it was.
   */
  private edit(row: number, change: Partial<KnowledgeGraphEdge>): void {
    const { edges } = this.state.getState();
    this.change({ edges: edges.map((edge, i) => (i === row ? { ...edge, ...change } : edge)) });
  }

  editSummary(summary: string): void {
    this.change({ summary });
  }

  private change(changes: Partial<ClusterEditorState>): void {
    this.state.setState(changes);
    // The draft is passed as a function, so it is built from the state at the time of the call.
    this.unsaved.save(() => this.unfinished());
  }

  private unfinished(): UnfinishedCluster {
    const { edges, summary } = this.state.getState();
    const { id, minTimestamp } = this.memory;
    // `addCluster` gives each new memory the current time, so a draft with that time would never
    // match at the next visit. With 0 on both sides it does.
    return { memoryId: id, minTimestamp: id ? minTimestamp : 0, edges, summary };
  }

  /** Returns the stored memory. If that fails, the user is told and the result is undefined. */
  async save(): Promise<Memory | undefined> {
    // A second press while the first save runs does nothing, so the memory isn't stored twice.
    if (this.state.getState().isSaving) return undefined;
    this.state.setState({ isSaving: true });
    try {
      const stored = await this.store();
      // Comes after `store`, so a failed save keeps the draft.
      await this.unsaved.delete();
      return stored;
    } catch (error) {
      tell('Error', 'Error saving cluster: {{error}}', { error });
      return undefined;
    } finally {
      this.state.setState({ isSaving: false });
    }
  }

  /** The edited memory replaces the old one. The next memory process creates its vectors. */
  private async store(): Promise<Memory> {
    const { memory } = this;
    const { edges, summary } = this.state.getState();
    const edited: Memory = {
      ...withSummary(memory, summary),
      knowledgeGraphJSON: JSON.stringify(edges.filter(isFilled)),
      frequency: 0,
      rawTextEmbeddingsCreated: false,
      summaryEmbeddingsCreated: false,
    };
    if (!memory.id) {
      if (!edited.rawText) throw new Error('A new cluster needs a summary.');
      return remember(edited);
    }
    if (!edited.rawText) throw new Error('Cannot remember a memory without raw text.');
    const { MEMORY } = await Database.getInstance();
    const [inserted] = await MEMORY.replaceMemory(memory.id, edited);
    const id = inserted?.insertId ?? 0;
    // The new row is already stored here. A failed cleanup is therefore only logged, or `save`
    // would report an error for a memory that was replaced.
    await this.forgetOld(id, edited.rawText !== memory.rawText).catch((error) =>
      console.error('Something is left of an edited memory:', messageOf(error)),
    );
    return { ...edited, id };
  }

  /** The vectors of the replaced memory, and its text where that was made use of. */
  private async forgetOld(newId: number, isCorrected: boolean): Promise<void> {
    await forgetMany([this.memory]);
    // With the same text as before, only the vectors are outdated and the text is left alone.
    if (isCorrected) await forgetTextOf(this.memory, newId);
  }
}

/**
 * One visible field is enough: a row with just the subject "Mara" is kept, a row of three empty
 * strings is dropped.
 */
const isFilled = (edge: KnowledgeGraphEdge) => Object.values(edge).some(isVisible);
