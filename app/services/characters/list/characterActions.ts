import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { ChatScreenParams } from '../../chat/ChatScreenParams.ts';
import { Database } from '../../database/Database.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { UserService } from '../../settings/UserService.ts';
import { isConfirmed, tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { buildChatScreenParamsFromCharacter } from '../buildChatScreenParams.ts';

/** Parameters for the character's latest chat, or for a new one. */
export async function continueChat(character: Character, greeting?: string): Promise<ChatScreenParams> {
  const database = await Database.getInstance();
  const [newest] = await database.CHAT.getChatHistoriesByCharacterId(character.id);
  return buildChatScreenParamsFromCharacter(character, newest?.sessionId, greeting);
}

const QUESTION =
  'Are you sure you want to delete this character? Your chats and any long term memory associated with this character will be removed. Even if you re-download this character, they will start from a blank slate. This action cannot be undone.';

/** Deletes the character after a question. Returns whether it was deleted. */
export async function deleteCharacter({ userCharacterId }: Character): Promise<boolean> {
  if (!userCharacterId) return false;
  const question = { question: t(QUESTION) };
  const deletes = { text: 'Delete', style: 'destructive' } as const;
  if (!(await isConfirmed('Delete Character', '{{question}}\n\nIts lines in scenes stay.', deletes, question)))
    return false;
  try {
    await UserService.deleteCharacter(userCharacterId);
    // Also closes its open chats.
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    return true;
  } catch (error) {
    tell('Error deleting character', messageOf(error));
    return false;
  }
}
