import { Database } from '../../database/Database.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';

/** How many memories of all characters need further processing. */
export interface MemoryCounts {
  total: number;
  queued: number;
  withoutRawTextEmbeddings: number;
  withoutSummaries: number;
  withoutSummaryEmbeddings: number;
  withoutKnowledgeGraphs: number;
}

export const NO_COUNTS: MemoryCounts = {
  total: 0,
  queued: 0,
  withoutRawTextEmbeddings: 0,
  withoutSummaries: 0,
  withoutSummaryEmbeddings: 0,
  withoutKnowledgeGraphs: 0,
};

export async function countMemories(): Promise<MemoryCounts> {
  const { MEMORY } = await Database.getInstance();
  const [total, queued, withoutRawTextEmbeddings, withoutSummaries, withoutSummaryEmbeddings, withoutKnowledgeGraphs] =
    await Promise.all([
      MEMORY.countMemories(),
      LongTermMemoryService.countQueuedTasks(),
      MEMORY.countMemoriesWithoutRawTextEmbeddings(),
      MEMORY.countMemoriesWithoutSummaries(),
      MEMORY.countMemoriesWithoutSummaryEmbeddings(),
      MEMORY.countMemoriesWithoutKnowledgeGraphJSON(),
    ]);
  return {
    total,
    queued,
    withoutRawTextEmbeddings,
    withoutSummaries,
    withoutSummaryEmbeddings,
    withoutKnowledgeGraphs,
  };
}
