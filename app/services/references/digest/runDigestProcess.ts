import { LongTermMemoryService } from '../../memory/LongTermMemoryService.ts';
import type { Progress } from '../../subsystems.ts';
import { requireDocument } from '../documents.ts';
import { findLostVectors } from '../documentVectors.ts';
import { collectSummaries } from './collectSummaries.ts';
import { queueSummaries } from './queueSummaries.ts';

const DEFAULT_LIMIT = 10;

/**
 * Queues summaries of one level of a document, each for two texts, and stores the finished ones. True when there may be
 * a further level. False also when `progress` has stopped it.
 */
export async function runDigestProcess(
  referenceDocumentId: number,
  runQueuedNow: boolean,
  progress?: Progress,
  limit = DEFAULT_LIMIT,
): Promise<boolean> {
  await requireDocument(referenceDocumentId);
  await findLostVectors(referenceDocumentId);
  if (!(await LongTermMemoryService.isSummariserDownloaded())) return false;
  const reported = runQueuedNow ? progress : undefined;
  const queued = await queueSummaries(referenceDocumentId, runQueuedNow, reported);
  if (queued === 'stopped') return false;
  return (await collectSummaries(referenceDocumentId, Math.max(1, limit), reported)) && queued > 0;
}
