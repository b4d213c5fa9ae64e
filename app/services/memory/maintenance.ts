import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { Database } from '../database/Database.ts';
import type { Memory } from '../database/DBMemoryService.ts';
import { forgetMany } from './forget.ts';

/** Keeps only the newest of a character's memories with the same text. */
export async function deleteAllDuplicateMemories(): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const memories = await MEMORY.getAllMemories();
  const newestFirst = memories.filter(({ rawText }) => rawText).sort((a, b) => b.maxTimestamp - a.maxTimestamp);
  const seen = new Set<string>();
  const duplicates = newestFirst.filter(({ characterId, rawText }) => {
    const content = JSON.stringify([characterId, rawText]);
    const isDuplicate = seen.has(content);
    seen.add(content);
    return isDuplicate;
  });
  await forgetMany(duplicates);
}

/** Deletes incomplete memories. `progress` gets the number of those kept so far. */
export async function fixCorruptedMemories(progress?: (kept: number, total: number) => unknown): Promise<void> {
  await deleteVectorsOfMissingCharacters();
  const { MEMORY } = await Database.getInstance();
  await MEMORY.fillRawTexts();
  const memories = await MEMORY.getAllMemories();
  let kept = 0;
  for (const memory of memories) {
    progress?.(kept, memories.length);
    if (isWhole(memory)) kept++;
  }
  await forgetMany(memories.filter((memory) => !isWhole(memory)));
  await MEMORY.rebuildFTS5Index();
}

const isWhole = ({ characterId, rawText }: Memory) => Boolean(characterId && rawText);

async function deleteVectorsOfMissingCharacters(): Promise<void> {
  const { CHARACTERS, MEMORY } = await Database.getInstance();
  if (!(await phone.files.exists(LTM_PATH))) return;
  for (const { name, path } of await phone.files.list(LTM_PATH)) {
    const [, characterId, rowId] = /^((?:custom-)?(\d+))(?:_l[012])?\.vvdb$/.exec(name) ?? [];
    if (!characterId || (await CHARACTERS.findUserCharacterById(Number(rowId)))) continue;
    console.log('Deleting embedding file for non-existent character', name);
    await MEMORY.unmarkVectors({ characterId });
    await phone.files.delete(path);
  }
}
