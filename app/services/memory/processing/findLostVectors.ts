import { Database } from '../../database/Database.ts';
import { hasVector, vectorsInTurn } from '../vectors.ts';

/** A damaged file of vectors has begun anew, or ends early: its character's memories get theirs again. */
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
