import { Database } from '../../database/Database.ts';
import { hasVector, vectorsInTurn } from '../memoryVectors.ts';

/** If a damaged file has lost vectors, the character's memories are marked to get new ones. */
export async function findLostVectors(): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  for (const { id, characterId, rawText, summary } of await MEMORY.findEndsOfVectors()) {
    if (!characterId) continue;
    await vectorsInTurn(characterId, async () => {
      const isWhole =
        (await hasVector(characterId, rawText, 'l0', id)) && (await hasVector(characterId, summary, 'l1', id));
      if (!isWhole) await MEMORY.unmarkVectors({ characterId });
    });
  }
}
