import type { FoundMemory } from '../../database/DBMemoryService.ts';

const GRAPH_BONUS = 0.03;

/** A candidate with its scores. */
export class ScoredMemory {
  private kgScore = 0;
  private readonly scores = new Map<string, number>();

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

  /** Records the similarity between the message and one of the memory's texts. */
  addScore(level: string, score: number): void {
    this.scores.set(level, Math.max(score, this.scores.get(level) ?? score));
  }

  getTotalScore(): number {
    return this.kgScore + Math.max(0, ...this.scores.values());
  }
}
