import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';

/** Stores or updates a memory. Its time is now unless it has one. */
export async function remember(memory: Memory): Promise<Memory> {
  if (!memory.rawText) throw new Error('Cannot remember a memory without raw text.');
  const { MEMORY } = await Database.getInstance();
  if (memory.id && (await MEMORY.findMemoryById(memory.id))) {
    await MEMORY.updateMemory(memory);
    return memory;
  }
  const now = Date.now();
  memory.minTimestamp ||= now;
  memory.maxTimestamp ||= now;
  const [inserted] = await MEMORY.insertMemory(memory);
  memory.id = inserted?.insertId ?? 0;
  return memory;
}
