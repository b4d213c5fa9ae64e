import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import { getDefaultCharacter, getEverybody } from '../characters/getAllCharacters.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import type { UnreadMessage } from '../database/UnreadMessageTable.ts';
import { unreadEntry } from '../history/DrawerEntry.ts';
import { openStoredChat } from '../history/openChat.ts';

/** A new chat with the user's default character. */
export async function openDefaultChat(): Promise<ChatScreenParams> {
  return buildChatScreenParamsFromCharacter(await getDefaultCharacter());
}

/** The chat that an unread message belongs to, or a new one that begins with it. Undefined if the character is gone. */
export async function openUnreadMessage(unread: UnreadMessage): Promise<ChatScreenParams | undefined> {
  const characters = await getEverybody();
  const character = characters.find(({ id }) => id === unread.characterId);
  return character && openStoredChat(unreadEntry(unread, character), characters);
}
