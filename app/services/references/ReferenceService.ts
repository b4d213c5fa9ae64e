import type { ContextReader } from '../chat/context/contextSources.ts';
import { Database } from '../database/Database.ts';
import type { FoundReferenceChunk, ReferenceChunk } from '../database/DBReferenceService.ts';
import type { TextEmbeddings } from '../memory/memoryVectors.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../tasks/TaskRecord.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../tasks/taskIds.ts';
import { readLorebook } from './documents.ts';
import { compareChunks, findLostVectors, replaceText } from './documentVectors.ts';
import { STWorldInfoService } from './lorebook/STWorldInfoService.ts';
import type { WorldInfoEntry } from './lorebook/WorldInfoEntry.ts';
import { orderPassages } from './orderPassages.ts';

const CANDIDATES = 100;
/** Characters that identify a passage when its end may have been cut off. */
const IDENTIFYING_LENGTH = 100;

export interface Passage extends Omit<FoundReferenceChunk, 'id' | 'content'> {
  /** A chunk's number or a lorebook entry's uid. */
  id: number | string;
  content: string;
  /** How similar its meaning is to the message: 1 is the same. Null without a vector. */
  l1Score: number | null;
}

/** Loaded only when documents are added. */
const importing = () => import('./importing/addDocument.ts');

/** The passages of documents and lorebooks that fit a chat's messages. Static methods add and change documents. */
export class ReferenceService {
  /** Passages that the model got before, perhaps without their end. */
  private readonly sent = new Set<Passage['id']>();

  constructor(
    private readonly embeddingService: TextEmbeddings,
    private readonly referenceIds: number[],
    private readonly maxReferenceInjections: number,
    private stWorldInfoService: STWorldInfoService | null,
  ) {}

  static async createInstance(embeddingService: TextEmbeddings, referenceIds: number[]): Promise<ReferenceService> {
    console.log('ReferenceService createInstance called with referenceIds:', referenceIds);
    for (const id of referenceIds) checkVectors(id);
    const [maxInjections, entries] = await Promise.all([
      UserSettingsService.getSetting(UserSettingKey.REFERENCE_MAX_INJECTIONS),
      Promise.all(referenceIds.map(readLorebook)),
    ]);
    const lore = entries.flat();
    const worldInfo = lore.length ? new STWorldInfoService(lore) : null;
    return new ReferenceService(embeddingService, referenceIds, maxInjections, worldInfo);
  }

  /**
   * Lorebook entries for a message or, if there are none, passages of documents. Only those that aren't in the model's
   * context yet.
   */
  async getContext(query: string, chat: ContextReader): Promise<Passage[] | null> {
    const isNew = ({ id, content }: Passage) =>
      !chat.hasInContext(this.sent.has(id) ? content.trim().slice(0, IDENTIFYING_LENGTH) : content);
    const entries = (await this.findEntries(query)).map((entry) => ({ ...entry, content: chat.fill(entry.content) }));
    const newEntries = entries.filter(isNew);
    const found = newEntries.length ? newEntries : await this.findPassages(query, isNew);
    const passages = found.slice(0, this.maxReferenceInjections);
    for (const { id } of passages) this.sent.add(id);
    return passages.length ? passages : null;
  }

  /** Adds a document of any kind to this chat. */
  async addLorebook(referenceDocumentId: number): Promise<void> {
    if (this.referenceIds.includes(referenceDocumentId)) return;
    this.referenceIds.push(referenceDocumentId);
    checkVectors(referenceDocumentId);
    const entries = await readLorebook(referenceDocumentId);
    if (this.stWorldInfoService) for (const entry of entries) this.stWorldInfoService.addWorldInfoEntry(entry);
    else if (entries.length) this.stWorldInfoService = new STWorldInfoService(entries);
  }

  async updateLorebookChunk(referenceDocumentId: number, chunkId: number, text: string): Promise<void> {
    const { REFERENCES } = await Database.getInstance();
    const chunk = await REFERENCES.findReferenceChunkById(chunkId);
    if (!chunk) throw new Error(`Chunk ID ${chunkId} not found`);
    await replaceText(this.embeddingService, referenceDocumentId, chunk, text);
  }

  private async findEntries(query: string): Promise<Passage[]> {
    const found = await this.stWorldInfoService?.checkWorldInfo([query]);
    const entries = [...(found?.allActivatedEntries ?? [])];
    if (!entries.length) return [];
    // The user may have deleted a lorebook since.
    const { REFERENCES } = await Database.getInstance();
    const known = new Set((await REFERENCES.getAllReferenceDocs()).map(({ id }) => id));
    return entries.filter(({ uid }) => known.has(Number.parseInt(String(uid), 10))).map(asPassage);
  }

  /** Finds passages that share words with the message. */
  private async findPassages(query: string, isNew: (passage: Passage) => boolean): Promise<Passage[]> {
    const { REFERENCES } = await Database.getInstance();
    const search = async (documentId: number): Promise<Passage[]> => {
      const chunks = await REFERENCES.fts5Search(query, documentId, CANDIDATES);
      const passages = chunks
        .filter((chunk) => !isCopy(chunk))
        .map((chunk) => ({ ...chunk, content: chunk.content ?? '', l1Score: null }))
        .filter(isNew);
      if (!passages.length) return [];
      const vector = await this.embeddingService.getEmbeddingsBge(query);
      const ids = passages.map(({ id }) => String(id));
      const scores = await compareChunks(documentId, vector, ids);
      return passages.map((passage) => ({ ...passage, l1Score: scores.get(String(passage.id)) ?? null }));
    };
    return orderPassages((await Promise.all(this.referenceIds.map(search))).flat());
  }

  /** Adds a file: a ".json" lorebook as it is, all others as plain text. */
  static async addDocumentFromUri(uri: string, fileName: string, onProgress?: (part: number) => void): Promise<number> {
    return (await importing()).addDocumentFromUri(uri, fileName, onProgress);
  }

  /** A document with the same name and text is not added again. */
  static async addDocumentFromText(name: string, text: string): Promise<number> {
    return (await importing()).addDocumentFromText(name, text);
  }

  static async chunkDocument(referenceDocumentId: number): Promise<void> {
    return (await importing()).chunkDocument(referenceDocumentId);
  }

  /** The text of a PDF, EPUB, DOCX, HTML, JSON or text file. */
  static async extractTextFromFileUri(uri: string, onProgress?: (part: number) => void): Promise<string> {
    const { extractTextFromFileUri } = await import('./reading/extractTextFromFileUri.ts');
    return extractTextFromFileUri(uri, onProgress);
  }

  /** Creates the missing vectors of a document. False when `progress` has stopped it. */
  static async processTextEmbeddings(
    referenceDocumentId: number,
    embeddingService: TextEmbeddings,
    progress?: Progress,
  ): Promise<boolean> {
    const { processTextEmbeddings } = await import('./digest/processTextEmbeddings.ts');
    return processTextEmbeddings(referenceDocumentId, embeddingService, progress);
  }

  /** True when there may be more to summarise. */
  static async runDigestProcess(
    referenceDocumentId: number,
    runQueuedNow: boolean,
    progress?: Progress,
    limit?: number,
  ): Promise<boolean> {
    const { runDigestProcess } = await import('./digest/runDigestProcess.ts');
    return runDigestProcess(referenceDocumentId, runQueuedNow, progress, limit);
  }

  static async exchangeTasks(referenceDocumentId: number): Promise<void> {
    return (await import('./digest/exchangeTasks.ts')).exchangeTasks(referenceDocumentId);
  }

  static async getReferenceOverallSummary(referenceDocumentId: number): Promise<string | null> {
    const { REFERENCES } = await Database.getInstance();
    return (await REFERENCES.findOverallSummary(referenceDocumentId)) || null;
  }

  static async deleteReference(referenceDocumentId: number): Promise<void> {
    return (await import('./importing/deleteReference.ts')).deleteReference(referenceDocumentId);
  }

  static getQueuedTasks(): Promise<TaskRecord[]> {
    return TaskMgrService.getPendingTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  }

  static deleteAllLorebookTasks(): Promise<void> {
    return TaskMgrService.removeTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  }
}

/** Also loads the vectors before the next message. */
const checkVectors = (documentId: number) => void findLostVectors(documentId).catch(console.warn);

/** The summary of a single chunk is a copy of it: see `takeOverSingleTexts`. */
const isCopy = ({ leftChildId, rightChildId }: ReferenceChunk) => leftChildId !== null && rightChildId === null;

function asPassage({ uid, content }: WorldInfoEntry): Passage {
  return {
    id: uid,
    content,
    highlight: content,
    referenceDocumentId: 0,
    leftChildId: null,
    rightChildId: null,
    embeddingsCreated: false,
    relevance: 0,
    l1Score: null,
  };
}
