import type { FoundMemory } from '../../database/DBMemoryService.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';

const GRAPH_BONUS = 0.03;
const NAME_BONUS = 0.1;
const WORDS_BONUS = 0.1;

/** A candidate with its scores. */
export class ScoredMemory {
  private kgScore = 0;
  private nameScore = 0;
  private similarity = 0;
  private words: Set<string> | undefined;

  constructor(
    readonly memory: FoundMemory,
    /** Time between the memory and the day in the message; 0 without one. */
    readonly deltaT: number,
  ) {}

  /** Adds a bonus if the graph contains one of these quoted words. */
  scoreWords(quoted: readonly string[]): void {
    const graph = this.memory.knowledgeGraphJSON?.toLowerCase();
    if (graph && quoted.some((word) => graph.includes(word))) this.kgScore = GRAPH_BONUS;
  }

  /** Whether its texts contain this sanitised word. */
  contains(word: string): boolean {
    this.words ??= new Set(sanitiseText(`${this.memory.summary}\n${this.memory.rawText}`).split(' '));
    return this.words.has(word);
  }

  /** Adds a bonus, because the message names somebody or something in this memory. */
  addName(): void {
    this.nameScore = NAME_BONUS;
  }

  /** Records the similarity between the message and one of the memory's texts. */
  addScore(score: number): void {
    this.similarity = Math.max(score, this.similarity);
  }

  getTotalScore(): number {
    return this.kgScore + this.nameScore + this.similarity;
  }

  /** For the order of those that are near enough: the words that they share with the message count, too. */
  rankBeside(mostRelevant: number): number {
    return this.getTotalScore() + (WORDS_BONUS * this.memory.relevance) / mostRelevant;
  }
}
