import type { CharImpression } from '../database/CharImpressionTable.ts';
import { Database } from '../database/Database.ts';
import { unspacedWords } from '../database/unspacedWords.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { CHAR_IMPRESSION_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { sanitiseText } from './embeddings/sanitiseText.ts';

/** Shorter words don't tell what a text is about. */
const MINIMUM_WORD_LENGTH = 4;

/**
 * Deletes a character's impression of the user; with `goneText` only if it repeats that. A new one that is being written goes
 * first, or it would bring the old one back.
 */
export async function dropImpression(characterId: string, goneText?: string): Promise<void> {
  await TaskMgrService.removeTask(`${CHAR_IMPRESSION_TASK_ID_PREFIX}${characterId}.json`);
  const database = await Database.getInstance();
  const current = await database.findImpressionByCharacterId(characterId);
  if (current && (goneText === undefined || (await isOutdated(current, goneText))))
    await database.deleteCharImpressionByCharacterId(characterId);
}

/** Whether it repeats something that no memory contains any more. A new one would know only the newest memories. */
async function isOutdated({ characterId, impression }: CharImpression, goneText: string): Promise<boolean> {
  const { MEMORY } = await Database.getInstance();
  if (!(await MEMORY.countMemoriesByCharacterId(characterId))) return true;
  const gone = ` ${sanitiseText(goneText)} `;
  const unspaced = unspacedWords(impression).filter((word) => word.length > 1 && gone.includes(word));
  const spaced = sanitiseText(impression).split(' ');
  const repeated = spaced.filter((word) => word.length >= MINIMUM_WORD_LENGTH && gone.includes(` ${word} `));
  for (const word of new Set([...unspaced, ...repeated])) if (!(await MEMORY.hasWord(characterId, word))) return true;
  return false;
}
