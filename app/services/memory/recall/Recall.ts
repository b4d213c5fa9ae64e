import { format } from 'date-fns';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import { askTagger } from '../../utils/tagger/askTagger.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';
import { findSimilar, type TextEmbeddings, type VectorLevel } from '../vectors.ts';
import { ScoredMemory } from './ScoredMemory.ts';

const CANDIDATES = 100;
const SIMILAR = 10;
/** Of a long message its beginning says what it is about. */
const LONGEST_TEXT = 4000;
/** Facts that the user stored by hand: no chat holds them anyway, however new they are. */
const BY_HAND = ['remember-text', 'none'];

export interface RecallOptions {
  characterId: string;
  embeddings: TextEmbeddings;
  /** What ended later is still part of the conversation. */
  maxTimestamp: number;
  maxLtmInjections: number;
  minScore: number;
}

/** What comes to a character's mind in one chat, each memory once. */
export class Recall {
  private readonly alreadyRecalledMemoryIds = new Set<number>();

  constructor(private readonly options: RecallOptions) {}

  markAsRecalled(memoryId: number): void {
    this.alreadyRecalledMemoryIds.add(memoryId);
  }

  /** The memories that fit the message, or that there are none of the day it names. */
  async recall(message: string, name?: string): Promise<Memory[] | null> {
    const text = message.slice(0, LONGEST_TEXT);
    const date = await askTagger('findPastDate', text);
    const candidates = await this.findCandidates(text, date);
    if (!candidates.length) return null;
    for (const level of ['l1', 'l0'] as const) {
      await this.compare(message, level, candidates);
      candidates.sort((a, b) => b.getTotalScore() - a.getTotalScore());
      if ((candidates[0]?.getTotalScore() ?? 0) >= this.options.minScore) return this.take(candidates);
    }
    return date && name ? [this.nothingAround(date, name)] : null;
  }

  private async findCandidates(text: string, date: Date | null): Promise<ScoredMemory[]> {
    const { characterId, maxTimestamp } = this.options;
    const { MEMORY } = await Database.getInstance();
    const found = await MEMORY.fts5Search(text, characterId, CANDIDATES);
    const candidates = found
      .filter(({ id }) => !this.alreadyRecalledMemoryIds.has(id))
      .filter((memory) => memory.maxTimestamp <= maxTimestamp || BY_HAND.includes(memory.sessionId))
      .map((memory) => new ScoredMemory(memory, date ? Math.abs(memory.maxTimestamp - date.getTime()) : 0));
    if (!candidates.length) return [];
    candidates.sort((a, b) => a.deltaT - b.deltaT);
    const { nouns, verbs, prepositions } = await askTagger('deconstructForKG', text);
    // Models name things in sanitised words, users as they like.
    const words = [...nouns, ...verbs, ...prepositions].flatMap((word) => [word.toLowerCase(), sanitiseText(word)]);
    const quoted = [...new Set(words)].filter(Boolean).map((word) => `"${word}"`);
    for (const candidate of candidates) candidate.lookForWords(quoted);
    return candidates;
  }

  private async compare(message: string, level: VectorLevel, candidates: readonly ScoredMemory[]): Promise<void> {
    const { characterId, embeddings } = this.options;
    const byId = new Map(candidates.map((candidate) => [String(candidate.memory.id), candidate]));
    for (const { score, embedding } of await findSimilar(embeddings, characterId, message, level, SIMILAR)) {
      byId.get(String(embedding.metadata.conversationSummaryId))?.resemble(level, score);
    }
  }

  private take(candidates: readonly ScoredMemory[]): Memory[] {
    const memories = candidates.slice(0, this.options.maxLtmInjections).map(({ memory }) => memory);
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
