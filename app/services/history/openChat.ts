import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { Database } from '../database/Database.ts';
import { ASTROLOGER_ID, buildAstrologer } from '../horoscopes/astrologer.ts';
import type { DrawerEntry } from './DrawerEntry.ts';
import { markAsRead } from './storedChats.ts';

/** What opens the chat of an entry that is no scene, just as it was stored. Messages that are due are part of it by then. */
export async function openStoredChat(entry: DrawerEntry, characters: Character[]): Promise<ChatScreenParams> {
  const { sessionId, characterId, displayName } = entry;
  const database = await Database.getInstance();
  const stored = await database.findChatHistoryGroupBySessionId(sessionId);
  // Nobody's list has her: each of her chats brings her along.
  const astrologer = characterId === ASTROLOGER_ID ? buildAstrologer(stored?.displayPrompt ?? '') : undefined;
  const character = astrologer ?? characters.find(({ id }) => id === characterId);
  if (!character) throw new Error(`Unable to find character for chat history entry: ${characterId}`);
  await markAsRead(entry);
  return {
    ...(await buildChatScreenParamsFromCharacter(
      character,
      sessionId,
      // A new one begins with the character's own message.
      stored ? stored.overrideGreeting : '',
      stored?.overrideScene,
    )),
    displayPrompt: stored?.displayPrompt ?? null,
    chatName: stored?.name || displayName,
  };
}
