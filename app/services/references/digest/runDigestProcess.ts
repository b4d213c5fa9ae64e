import { LongTermMemoryService } from '../../memory/LongTermMemoryService.ts';
import type { Progress } from '../../subsystems.ts';
import { requireDocument } from '../documents.ts';
import { collectSummaries } from './collectSummaries.ts';
import { queueSummaries } from './queueSummaries.ts';

const DEFAULT_LIMIT = 10;

/**
 * One pass over a document: its texts are summarised two by two, and finished summaries taken in. True when there was
 * something to summarise, so that there may be more above it. False also when `progress` has answered false.
 */
export async function runDigestProcess(
  referenceDocumentId: number,
  runQueuedNow: boolean,
  progress?: Progress,
  limit = DEFAULT_LIMIT,
): Promise<boolean> {
  await requireDocument(referenceDocumentId);
  if (!(await LongTermMemoryService.isSummariserDownloaded())) return false;
  const told = runQueuedNow ? progress : undefined;
  const queued = await queueSummaries(referenceDocumentId, runQueuedNow, told);
  if (queued === 'stopped') return false;
  return (await collectSummaries(referenceDocumentId, Math.max(1, limit), told)) && queued > 0;
}
