import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { Database } from '../database/Database.ts';
import { ASTROLOGER_ID, buildAstrologer } from '../horoscopes/astrologer.ts';
import type { DrawerEntry } from './DrawerEntry.ts';
import { markAsRead } from './storedChats.ts';

/** Not for scenes. Also adds the due messages to the chat. */
export async function openStoredChat(entry: DrawerEntry, characters: Character[]): Promise<ChatScreenParams> {
  const { sessionId, characterId, displayName } = entry;
  const database = await Database.getInstance();
  const stored = await database.findChatHistoryGroupBySessionId(sessionId);
  // The astrologer is in no list of characters.
  const astrologer = characterId === ASTROLOGER_ID ? buildAstrologer(stored?.displayPrompt ?? '') : undefined;
  const character = astrologer ?? characters.find(({ id }) => id === characterId);
  if (!character) {
    throw new Error(t('Unable to find character for chat history entry: {{id}}', { id: String(characterId) }));
  }
  await markAsRead(entry);
  return {
    ...(await buildChatScreenParamsFromCharacter(
      character,
      sessionId,
      // A new chat begins with the character's message.
      stored ? stored.overrideGreeting : '',
      stored?.overrideScene,
    )),
    displayPrompt: stored?.displayPrompt ?? null,
    chatName: stored?.name || displayName,
  };
}
