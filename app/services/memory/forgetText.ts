import { Database } from '../database/Database.ts';
import { isStoredByHand, type Memory } from '../database/DBMemoryService.ts';
import { dropPrepared } from '../dreams/dropPrepared.ts';
import { memoriesInTurn } from './collecting/createNewMemoriesForSession.ts';
import { dropImpression } from './dropImpression.ts';
import { forgetMany, forgetReading, replaceRawTexts } from './forget.ts';

/** Deletes a memory, and its text from all that was made of it. */
export async function forget({ id, characterId }: Pick<Memory, 'id' | 'characterId'>): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const memory = await MEMORY.findMemoryById(id);
  await forgetMany([memory ?? { id, characterId, sessionId: '', maxTimestamp: 0 }]);
  if (memory) await forgetTextOf(memory);
}

/** After a memory was deleted or corrected: others may contain the same messages, also of copies of its chat. */
export async function forgetTextOf(memory: Memory, correctedId?: number): Promise<void> {
  const { characterId, rawText, summary } = memory;
  // As if from another chat: its own may have been told of the summary, too.
  await forgetReading(characterId, [{ ...memory, sessionId: '' }]);
  if (!isStoredByHand(memory)) await cutFromOthers(memory, correctedId);
  if (characterId) await dropDerived(characterId, `${rawText}\n${summary}`);
}

async function cutFromOthers(memory: Memory, correctedId?: number): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  // In a copied chat the messages keep their times.
  const overlapping = await MEMORY.findOverlapping(memory);
  for (const { id, sessionId } of overlapping.filter((other) => other.id !== correctedId)) {
    await memoriesInTurn(sessionId, async () => {
      const other = await MEMORY.findMemoryById(id);
      const rawText = other ? withoutShared(other, memory) : '';
      if (other && rawText !== (other.rawText ?? '')) await replaceRawTexts([{ ...other, rawText }]);
    });
  }
}

const linesIn = ({ rawText }: Memory): string[] => rawText?.match(/.*\n|.+/g) ?? [];

/** The lines that both have in the same order. Elsewhere the same words may have been said again. */
function withoutShared(other: Memory, memory: Memory): string {
  const [lines, own] = [linesIn(other), linesIn(memory)];
  let shared: string[] = [];
  let start = 0;
  // Where the memory may begin in the other one. Of two equal parts the one at its side counts.
  const places = [...lines, ...own].map((_, index) => index - own.length + 1);
  for (const at of other.minTimestamp < memory.minTimestamp ? places.reverse() : places) {
    const from = Math.max(0, at);
    const part = lines.slice(from, Math.max(0, at + own.length));
    if (part.length <= shared.length || part.some((line, index) => line !== own[from - at + index])) continue;
    shared = part;
    start = from;
  }
  const isLeft = (line: string, index: number) =>
    shared.length ? index < start || index >= start + shared.length : !own.includes(line);
  return lines.filter(isLeft).join('');
}

/** Deletes what a character has made from a text that is gone: its impression, and its messages in preparation. */
export async function dropDerived(characterId: string, goneText: string): Promise<void> {
  await dropImpression(characterId, goneText);
  await dropPrepared(characterId);
}
