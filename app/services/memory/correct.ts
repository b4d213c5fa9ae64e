import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';
import { forgetReading, renewTexts } from './forget.ts';
import { forgetTextOf } from './forgetText.ts';

/** A corrected memory. The new summary is also its text, so that later changes of its chat keep it. */
export function withSummary(memory: Memory, summary: string): Memory {
  const isCorrected = summary.trim() !== '' && summary !== memory.summary;
  return { ...memory, summary, rawText: isCorrected ? summary.trim() : memory.rawText };
}

/** Stores the user's correction of a summary. The old text goes from all that was made of it. */
export async function correct(memoryId: number, summary: string): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const memory = await MEMORY.findMemoryById(memoryId);
  if (!memory) return;
  const corrected = withSummary(memory, summary);
  const isSame = corrected.rawText === memory.rawText;
  const marks = { rawTextEmbeddingsCreated: false, summaryEmbeddingsCreated: false };
  // The graph is built again from the new summary.
  const knowledgeGraphJSON = isSame ? memory.knowledgeGraphJSON : null;
  await renewTexts(memory.characterId, [memoryId], () =>
    MEMORY.updateMemory({ ...corrected, ...marks, knowledgeGraphJSON }),
  );
  await (isSame ? forgetReading(memory.characterId, [memory]) : forgetTextOf(memory));
}
