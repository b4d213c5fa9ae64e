import { Database } from '../database/Database.ts';
import type { FoundReferenceChunk, ReferenceChunk } from '../database/DBReferenceService.ts';
import type { TextEmbeddings } from '../memory/vectors.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Progress } from '../subsystems.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import type { TaskRecord } from '../tasks/TaskRecord.ts';
import { REFERENCE_DOC_SUMMARY_TASK_PREFIX } from '../tasks/taskIds.ts';
import { readLorebook } from './documents.ts';
import { STWorldInfoService } from './lorebook/STWorldInfoService.ts';
import type { WorldInfoEntry } from './lorebook/WorldInfoEntry.ts';
import { findSimilarChunks, readVectors, replaceText } from './vectors.ts';

const CANDIDATES = 100;
const SIMILAR = 10;
/** Scores that lie so close say nothing: then the words of the message decide. */
const CLOSE = 0.05;

export interface Passage extends Omit<FoundReferenceChunk, 'id' | 'content'> {
  /** A chunk's number or a lorebook entry's uid. */
  id: number | string;
  content: string;
  /** How near its meaning is to the message: 1 is the same, 0 nothing known. */
  l1Score: number;
}

/** What reads and changes documents is loaded only for it. */
const importing = () => import('./importing/addDocument.ts');

/** Documents from which chats draw passages: an instance for one chat, and what concerns the documents themselves. */
export class ReferenceService {
  private readonly alreadyReturnedRefChunkIds = new Set<number>();
  private readonly alreadyReturnedSTEntryUids = new Set<WorldInfoEntry['uid']>();

  constructor(
    private readonly embeddingService: TextEmbeddings,
    private readonly referenceIds: number[],
    private readonly maxReferenceInjections: number,
    private stWorldInfoService: STWorldInfoService | null,
  ) {}

  static async createInstance(embeddingService: TextEmbeddings, referenceIds: number[]): Promise<ReferenceService> {
    console.log('ReferenceService createInstance called with referenceIds:', referenceIds);
    // The device reads them until the first message comes.
    for (const id of referenceIds) readVectors(id).catch(console.warn);
    const [maxInjections, entries] = await Promise.all([
      UserSettingsService.getSetting(UserSettingKey.REFERENCE_MAX_INJECTIONS),
      Promise.all(referenceIds.map(readLorebook)),
    ]);
    const lore = entries.flat();
    const worldInfo = lore.length ? new STWorldInfoService(lore) : null;
    return new ReferenceService(embeddingService, referenceIds, maxInjections, worldInfo);
  }

  /** What a message brings up: entries of lorebooks, else passages of documents. Each comes once in a chat. */
  async getContext(query: string): Promise<Passage[] | null> {
    return (await this.findEntries(query)) ?? (await this.findPassages(query));
  }

  /** One more document of any kind for this chat. */
  async addLorebook(referenceDocumentId: number): Promise<void> {
    if (this.referenceIds.includes(referenceDocumentId)) return;
    this.referenceIds.push(referenceDocumentId);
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

  private async findEntries(query: string): Promise<Passage[] | null> {
    const found = await this.stWorldInfoService?.checkWorldInfo([query]);
    const entries = [...(found?.allActivatedEntries ?? [])]
      .filter(({ uid }) => !this.alreadyReturnedSTEntryUids.has(uid))
      .slice(0, this.maxReferenceInjections);
    for (const { uid } of entries) this.alreadyReturnedSTEntryUids.add(uid);
    return entries.length ? entries.map(asPassage) : null;
  }

  /** What the words of the message find, in the order in which its meaning is near. */
  private async findPassages(query: string): Promise<Passage[] | null> {
    const { REFERENCES } = await Database.getInstance();
    const found = await Promise.all(this.referenceIds.map((id) => REFERENCES.fts5Search(query, id, CANDIDATES)));
    const candidates = found
      .flat()
      .filter((chunk) => !isCopy(chunk) && !this.alreadyReturnedRefChunkIds.has(chunk.id))
      .map((chunk) => ({ ...chunk, content: chunk.content ?? '', l1Score: 0 }));
    if (!candidates.length) return null;
    const byId = new Map(candidates.map((candidate) => [String(candidate.id), candidate]));
    const vector = await this.embeddingService.getEmbeddingsBge(query);
    for (const documentId of this.referenceIds) {
      for (const { score, embedding } of await findSimilarChunks(documentId, vector, SIMILAR)) {
        const candidate = byId.get(String(embedding.metadata.chunkId));
        if (candidate) candidate.l1Score = score;
      }
    }
    const nearness = ({ l1Score }: Passage) => Math.ceil(l1Score / CLOSE);
    candidates.sort((a, b) => nearness(b) - nearness(a));
    if (!candidates[0] || candidates[0].l1Score <= 0) return null;
    const passages = candidates.slice(0, this.maxReferenceInjections);
    for (const { id } of passages) this.alreadyReturnedRefChunkIds.add(id);
    return passages;
  }

  /** Adds a file. A ".json" is a lorebook and stays as it is; of all others the text is taken. */
  static async addDocumentFromUri(uri: string, fileName: string, onProgress?: (part: number) => void): Promise<number> {
    return (await importing()).addDocumentFromUri(uri, fileName, onProgress);
  }

  /** One that is there already, with the same name and text, is not added again. */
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

  /** Gives each text of the document that lacks one its vector. False when `progress` answered false. */
  static async processTextEmbeddings(
    referenceDocumentId: number,
    embeddingService: TextEmbeddings,
    progress?: Progress,
  ): Promise<boolean> {
    const { processTextEmbeddings } = await import('./digest/processTextEmbeddings.ts');
    return processTextEmbeddings(referenceDocumentId, embeddingService, progress);
  }

  /** True when it found new texts to summarise. See there. */
  static async runDigestProcess(
    referenceDocumentId: number,
    runQueuedNow: boolean,
    progress?: Progress,
    limit?: number,
  ): Promise<boolean> {
    const { runDigestProcess } = await import('./digest/runDigestProcess.ts');
    return runDigestProcess(referenceDocumentId, runQueuedNow, progress, limit);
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
    return TaskMgrService.removePendingTasks(REFERENCE_DOC_SUMMARY_TASK_PREFIX);
  }
}

/** A summary of a single text is that text once more: see `takeOverSingleTexts`. */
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
    l1Score: 0,
  };
}
