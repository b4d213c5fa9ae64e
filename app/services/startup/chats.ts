import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import type { UnreadMessage } from '../database/UnreadMessageTable.ts';
import { unreadEntry } from '../history/DrawerEntry.ts';
import { openStoredChat } from '../history/openChat.ts';
import { UserPreferences } from '../settings/UserPreferences.ts';

/** A new chat with the character that the user prefers, or with the assistant when that one is gone. */
export async function openDefaultChat(): Promise<ChatScreenParams> {
  const [id, characters] = await Promise.all([UserPreferences.getDefaultCharIdSetting(), getAllCharacters()]);
  return buildChatScreenParamsFromCharacter(characters.find((character) => character.id === id) ?? VEYRA);
}

/** The chat that a character's own message continues, or a new one that begins with it. Nothing without the character. */
export async function openUnreadMessage(unread: UnreadMessage): Promise<ChatScreenParams | undefined> {
  const characters = await getAllCharacters();
  const character = characters.find(({ id }) => id === unread.characterId);
  return character && openStoredChat(unreadEntry(unread, character), characters);
}
