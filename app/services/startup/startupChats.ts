import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import { getDefaultCharacter, readLibrary } from '../characters/getAllCharacters.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import type { UnreadMessage } from '../database/UnreadMessageTable.ts';
import { unreadEntry } from '../history/DrawerEntry.ts';
import { openStoredChat } from '../history/openChat.ts';

/** A new chat with the user's default character. */
export async function openDefaultChat(): Promise<ChatScreenParams> {
  return buildChatScreenParamsFromCharacter(await getDefaultCharacter());
}

/**
 * The chat that an unread message belongs to, or a new one that begins with it. Undefined if the character is gone or
 * hidden.
 */
export async function openUnreadMessage(unread: UnreadMessage): Promise<ChatScreenParams | undefined> {
  const { visible } = await readLibrary();
  const character = visible.find(({ id }) => id === unread.characterId);
  return character && openStoredChat(unreadEntry(unread, character), visible);
}
