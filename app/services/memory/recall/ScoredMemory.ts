import type { FoundMemory } from '../../database/DBMemoryService.ts';

const GRAPH_BONUS = 0.03;

/** A memory that may be meant, and what speaks for it. */
export class ScoredMemory {
  private kgScore = 0;
  private readonly scores = new Map<string, number>();

  constructor(
    readonly memory: FoundMemory,
    /** Between the memory and the day that the message names; 0 without one. */
    readonly deltaT: number,
  ) {}

  /** Its graph names one of these words, given in quotes. */
  lookForWords(quoted: readonly string[]): void {
    const graph = this.memory.knowledgeGraphJSON?.toLowerCase();
    if (graph && quoted.some((word) => graph.includes(word))) this.kgScore = GRAPH_BONUS;
  }

  /** How near the message comes to one of its texts. */
  resemble(level: string, score: number): void {
    this.scores.set(level, Math.max(score, this.scores.get(level) ?? score));
  }

  getTotalScore(): number {
    return this.kgScore + Math.max(0, ...this.scores.values());
  }
}
