import { endOfDay, format, startOfDay } from 'date-fns';
import { Database } from '../../database/Database.ts';
import type { Memory } from '../../database/DBMemoryService.ts';
import type { RecallingChat } from '../../subsystems.ts';
import { askForPastDate, askTagger } from '../../utils/tagger/askTagger.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';
import { compareWith, type TextEmbeddings } from '../memoryVectors.ts';
import { ScoredMemory } from './ScoredMemory.ts';

const CANDIDATES = 100;
/** A name in more memories than this, and in more than this share of them, is a common one. */
const MOST_OF_ONE_NAME = 3;
const COMMON_SHARE = 0.1;
/** Only the beginning of a long message is used. */
const MAXIMUM_TEXT_LENGTH = 4000;

const isOf = ({ minTimestamp, maxTimestamp }: Memory, day: Date) =>
  maxTimestamp >= +startOfDay(day) && minTimestamp <= +endOfDay(day);

export interface RecallOptions {
  characterId: string;
  embeddings: TextEmbeddings;
  /** What is still in its context isn't recalled. */
  chat?: RecallingChat | undefined;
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
    const candidates = await this.findCandidates(text, date, name);
    if (candidates.length) await this.compare(message, candidates);
    const mostRelevant = Math.min(...candidates.map(({ memory }) => memory.relevance));
    candidates.sort((a, b) => b.rankBeside(mostRelevant) - a.rankBeside(mostRelevant));
    const similar = candidates.filter((candidate) => candidate.getTotalScore() >= this.options.minScore);
    // A question that is asked every day is most like itself, on whichever day it was asked.
    const dated = similar.filter(({ memory }) => date && isOf(memory, date));
    const best = [...new Set([...dated, ...similar, ...candidates])];
    if (similar.length) return this.take(best.map(({ memory }) => memory));
    if (!date) return null;
    const { characterId } = this.options;
    const { MEMORY } = await Database.getInstance();
    const ofThatDay = await MEMORY.findMemoriesByCharacterId(characterId, {
      from: +startOfDay(date),
      to: +endOfDay(date),
    });
    const [newest] = await this.onlyNew(ofThatDay);
    if (newest) return this.take([newest]);
    return name && candidates.length && !ofThatDay.length ? [this.nothingAround(date, name)] : null;
  }

  private async findCandidates(text: string, date: Date | null, ownName = ''): Promise<ScoredMemory[]> {
    const { characterId } = this.options;
    const { MEMORY } = await Database.getInstance();
    const found = await MEMORY.fts5Search(text, characterId, CANDIDATES);
    const candidates = (await this.onlyNew(found)).map(
      (memory) => new ScoredMemory(memory, date ? Math.abs(memory.maxTimestamp - date.getTime()) : 0),
    );
    if (!candidates.length) return [];
    candidates.sort((a, b) => a.deltaT - b.deltaT);
    const { nouns, verbs, prepositions } = await askTagger('deconstructForKG', text);
    // Graphs by models contain sanitised words, those by users any words.
    const words = [...nouns, ...verbs, ...prepositions].flatMap((word) => [word.toLowerCase(), sanitiseText(word)]);
    const quoted = [...new Set(words)].filter(Boolean).map((word) => `"${word}"`);
    for (const candidate of candidates) candidate.scoreWords(quoted);
    const names = (await askTagger('findNames', text)).filter((word) => word !== ownName).map(sanitiseText);
    const mostOfOne = Math.max(MOST_OF_ONE_NAME, COMMON_SHARE * (await MEMORY.countMemoriesByCharacterId(characterId)));
    for (const name of names) {
      const named = candidates.filter((candidate) => candidate.contains(name));
      // Names such as the user's own tell nothing about the subject.
      if (named.length <= mostOfOne) for (const candidate of named) candidate.addName();
    }
    return candidates;
  }

  /** With summaries and raw texts. */
  private async compare(message: string, candidates: readonly ScoredMemory[]): Promise<void> {
    const { characterId, embeddings } = this.options;
    const byId = new Map(candidates.map((candidate) => [candidate.memory.id, candidate]));
    for (const level of ['l1', 'l0'] as const) {
      const scores = await compareWith(embeddings, characterId, message, level, [...byId.keys()]);
      for (const [id, score] of scores) byId.get(id)?.addScore(score);
    }
  }

  /** Those that this chat hasn't recalled yet, and whose end isn't in the model's context. */
  private async onlyNew<Found extends Memory>(memories: readonly Found[]): Promise<Found[]> {
    const { chat } = this.options;
    const timesInContext = chat
      ? await (await Database.getInstance()).findTimesOfNewestMessages(chat.sessionId, chat.room())
      : [];
    const isInContext = ({ sessionId, minTimestamp, maxTimestamp }: Memory) => {
      // The messages of a copied chat keep their times.
      const start = sessionId === chat?.sessionId ? minTimestamp : maxTimestamp;
      return timesInContext.some((time) => time >= start && time <= maxTimestamp);
    };
    return memories.filter((memory) => !this.alreadyRecalledMemoryIds.has(memory.id) && !isInContext(memory));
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
