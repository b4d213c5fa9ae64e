import type { Character } from '../../../models/characters/Character.ts';
import type { Persona } from '../../../models/User.ts';
import { Database } from '../../database/Database.ts';
import { inTurn } from '../../utils/inTurn.ts';
import { cutWindows } from './cutWindows.ts';

/** What was said in a chat since the last time becomes memories. One reply may ask for it while another still does. */
export function createNewMemoriesForSession(sessionId: string, persona: Persona, character: Character): Promise<void> {
  return inTurn(`memories of ${sessionId}`, async () => {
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
