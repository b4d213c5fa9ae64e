import { inTurn } from '../../../../phone/ports/inTurn.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { Database } from '../../database/Database.ts';
import { cutWindows } from './cutWindows.ts';

/** Runs changes of a chat and of its memories one after the other. */
export const memoriesInTurn = <Result>(sessionId: string, work: () => Promise<Result>): Promise<Result> =>
  inTurn(`memories of ${sessionId}`, work);

/** Creates memories from the new messages of a chat. Calls may overlap. */
export function createNewMemoriesForSession(sessionId: string, persona: Persona, character: Character): Promise<void> {
  return memoriesInTurn(sessionId, async () => {
    const database = await Database.getInstance();
    const collectedUntil = await database.MEMORY.findCollectedUntil(sessionId);
    const messages = await database.findChatHistoryBySessionId(sessionId, collectedUntil);
    const speakers = { user: persona.name, character: character.charCard.data.name };
    const windows = cutWindows(messages, speakers);
    const newest = windows.at(-1);
    if (!newest) return;
    const origin = { sessionId, characterId: character.id, summary: null, knowledgeGraphJSON: null };
    const memories = windows.map((window) => ({ ...window, ...origin }));
    await database.MEMORY.insertCollected(sessionId, newest.maxTimestamp, memories);
  });
}
