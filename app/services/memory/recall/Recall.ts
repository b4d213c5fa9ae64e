import { endOfDay, format, startOfDay } from 'date-fns';
import { Database } from '../../database/Database.ts';
import { isStoredByHand, type Memory } from '../../database/DBMemoryService.ts';
import { askForPastDate, askTagger } from '../../utils/tagger/askTagger.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';
import { findSimilar, type TextEmbeddings, type VectorLevel } from '../memoryVectors.ts';
import { ScoredMemory } from './ScoredMemory.ts';

const CANDIDATES = 100;
const SIMILAR = 10;
/** Only the beginning of a long message is used. */
const MAXIMUM_TEXT_LENGTH = 4000;

const isOf = ({ minTimestamp, maxTimestamp }: Memory, day: Date) =>
  maxTimestamp >= +startOfDay(day) && minTimestamp <= +endOfDay(day);

export interface RecallOptions {
  characterId: string;
  embeddings: TextEmbeddings;
  /** Later memories are still part of the conversation. */
  maxTimestamp: number;
  maxLtmInjections: number;
  minScore: number;
}

/** Finds the memories for the messages of one chat. Each memory is recalled once. */
export class Recall {
  private readonly alreadyRecalledMemoryIds = new Set<number>();

  constructor(private readonly options: RecallOptions) {}

  markAsRecalled(memoryId: number): void {
    this.alreadyRecalledMemoryIds.add(memoryId);
  }

  /** Memories that fit the message. If it names a day: the newest one of that day, or a notice that there is none. */
  async recall(message: string, name?: string): Promise<Memory[] | null> {
    const text = message.slice(0, MAXIMUM_TEXT_LENGTH);
    const date = await askForPastDate(text);
    const candidates = await this.findCandidates(text, date);
    for (const level of ['l1', 'l0'] as const) {
      if (!candidates.length) break;
      await this.compare(message, level, candidates);
      candidates.sort((a, b) => b.getTotalScore() - a.getTotalScore());
      const similar = candidates.filter((candidate) => candidate.getTotalScore() >= this.options.minScore);
      // A question that is asked every day is most like itself, on whichever day it was asked.
      const ofThatDay = similar.filter(({ memory }) => date && isOf(memory, date));
      if (similar.length) return this.take([...new Set([...ofThatDay, ...candidates])].map(({ memory }) => memory));
    }
    if (!date) return null;
    const { characterId } = this.options;
    const { MEMORY } = await Database.getInstance();
    const ofThatDay = await MEMORY.findMemoriesByCharacterId(characterId, {
      from: +startOfDay(date),
      to: +endOfDay(date),
    });
    const newest = ofThatDay.find((memory) => this.isNew(memory));
    if (newest) return this.take([newest]);
    return name && candidates.length && !ofThatDay.length ? [this.nothingAround(date, name)] : null;
  }

  private async findCandidates(text: string, date: Date | null): Promise<ScoredMemory[]> {
    const { characterId } = this.options;
    const { MEMORY } = await Database.getInstance();
    const found = await MEMORY.fts5Search(text, characterId, CANDIDATES);
    const candidates = found
      .filter((memory) => this.isNew(memory))
      .map((memory) => new ScoredMemory(memory, date ? Math.abs(memory.maxTimestamp - date.getTime()) : 0));
    if (!candidates.length) return [];
    candidates.sort((a, b) => a.deltaT - b.deltaT);
    const { nouns, verbs, prepositions } = await askTagger('deconstructForKG', text);
    // Graphs by models contain sanitised words, those by users any words.
    const words = [...nouns, ...verbs, ...prepositions].flatMap((word) => [word.toLowerCase(), sanitiseText(word)]);
    const quoted = [...new Set(words)].filter(Boolean).map((word) => `"${word}"`);
    for (const candidate of candidates) candidate.scoreWords(quoted);
    return candidates;
  }

  private async compare(message: string, level: VectorLevel, candidates: readonly ScoredMemory[]): Promise<void> {
    const { characterId, embeddings } = this.options;
    const byId = new Map(candidates.map((candidate) => [String(candidate.memory.id), candidate]));
    for (const { score, embedding } of await findSimilar(embeddings, characterId, message, level, SIMILAR)) {
      byId.get(String(embedding.metadata.conversationSummaryId))?.addScore(level, score);
    }
  }

  /** Not recalled yet, and not part of the current conversation. Facts stored by hand never are. */
  private isNew(memory: Memory): boolean {
    const isOver = memory.maxTimestamp <= this.options.maxTimestamp || isStoredByHand(memory);
    return isOver && !this.alreadyRecalledMemoryIds.has(memory.id);
  }

  private take(fitting: readonly Memory[]): Memory[] {
    const memories = fitting.slice(0, this.options.maxLtmInjections);
    for (const { id } of memories) this.markAsRecalled(id);
    return memories;
  }

  private nothingAround(date: Date, name: string): Memory {
    return {
      id: 0,
      characterId: this.options.characterId,
      sessionId: '',
      rawText: '',
      summary: `${name} doesn't remember any conversations around ${format(date, 'EEE MMM dd yyyy')}.`,
      knowledgeGraphJSON: null,
      frequency: 0,
      minTimestamp: 0,
      maxTimestamp: 0,
      rawTextEmbeddingsCreated: false,
      summaryEmbeddingsCreated: false,
    };
  }
}
