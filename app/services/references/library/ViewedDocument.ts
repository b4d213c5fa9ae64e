import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import { closeBeforeRestore } from '../../backup/closeBeforeRestore.ts';
import { Database } from '../../database/Database.ts';
import type { ReferenceChunk } from '../../database/DBReferenceService.ts';
import { BgeM3EmbeddingService } from '../../memory/BgeM3EmbeddingService.ts';
import { tellError } from '../../utils/alerts.ts';
import { sleep } from '../../utils/values.ts';
import { ReferenceService } from '../ReferenceService.ts';
import { type Quality, qualityOf, type ReferenceListItem } from './ReferenceListItem.ts';

interface ViewedDocumentState {
  quality: Quality;
  /** What is being done with the document; null when nothing is. */
  status: string | null;
  /** The chunks of the text, then those of each level of summaries. */
  levels: readonly (readonly ReferenceChunk[])[];
  /** The one chunk that shows all of its text. */
  expandedId: number | null;
}

const DRAW_DELAY_MS = 100;
/** No limit in practice. */
const ALL_TASKS = 100_000;

/** Documents that are being processed. That goes on when the viewer is closed. */
const running = new Map<number, ViewedDocument>();

/** A document in the viewer, with its chunks and summaries. */
export class ViewedDocument {
  readonly state;
  private isStopped = false;
  private run: Promise<boolean> | undefined;

  private constructor(readonly doc: ReferenceListItem) {
    this.state = createStore<ViewedDocumentState>(() => ({
      quality: qualityOf(doc),
      status: null,
      levels: [],
      expandedId: null,
    }));
  }

  static open(doc: ReferenceListItem): ViewedDocument {
    return running.get(doc.id) ?? new ViewedDocument(doc);
  }

  /** Stops processing a document that is being deleted. */
  static stop(id: number): void {
    const viewed = running.get(id);
    if (viewed) viewed.isStopped = true;
  }

  async init(): Promise<void> {
    await this.read().catch((error) => tellError(error));
  }

  /** Creates vectors, then summaries. Gives false if that failed or was stopped. */
  process(): Promise<boolean> {
    this.run ??= this.work().finally(() => {
      this.run = undefined;
    });
    return this.run;
  }

  toggle({ id }: ReferenceChunk): void {
    this.state.setState(({ expandedId }) => ({ expandedId: expandedId === id ? null : id }));
  }

  private async work(): Promise<boolean> {
    this.isStopped = false;
    let hasFailed = false;
    running.set(this.doc.id, this);
    this.state.setState({ status: t('Processing...') });
    await sleep(DRAW_DELAY_MS);
    const work = this.embedAndSummarise().catch((error) => {
      hasFailed = true;
      if (!this.isStopped) tellError(error);
    });
    const forget = closeBeforeRestore(() => {
      this.isStopped = true;
      return work;
    });
    await work;
    forget();
    await this.read().catch(console.warn);
    running.delete(this.doc.id);
    this.state.setState({ status: null });
    return !hasFailed && !this.isStopped;
  }

  private async read(): Promise<void> {
    const { REFERENCES } = await Database.getInstance();
    const { id } = this.doc;
    const [chunks, documents] = await Promise.all([
      REFERENCES.getAllReferenceChunksByReferenceDocumentId(id),
      REFERENCES.getAllProcessedReferenceDocs(),
    ]);
    const doc = documents.find((document) => document.id === id) ?? this.doc;
    this.state.setState({ levels: groupByLevel(chunks), quality: qualityOf(doc) });
  }

  private async embedAndSummarise(): Promise<void> {
    const embeddings = await BgeM3EmbeddingService.createInstance();
    try {
      await ReferenceService.processTextEmbeddings(this.doc.id, embeddings, this.report);
      // Each pass makes one level of summaries.
      while (await ReferenceService.runDigestProcess(this.doc.id, true, this.report, ALL_TASKS));
    } finally {
      await embeddings.dispose();
    }
  }

  private readonly report = (status: string): boolean => {
    this.state.setState({ status });
    return !this.isStopped;
  };
}

/** Expects the stored order, in which summaries follow their texts. */
function groupByLevel(chunks: ReferenceChunk[]): ReferenceChunk[][] {
  const levels: ReferenceChunk[][] = [];
  const levelOf = new Map<number | null, number>();
  for (const chunk of chunks) {
    if (chunk.content === null) continue;
    const level = Math.max(levelOf.get(chunk.leftChildId) ?? 0, levelOf.get(chunk.rightChildId) ?? 0);
    levelOf.set(chunk.id, level + 1);
    levels[level] ??= [];
    levels[level].push(chunk);
  }
  return levels;
}
