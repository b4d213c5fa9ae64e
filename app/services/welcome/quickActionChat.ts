import type { Character } from '../../models/characters/Character.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import type { QuickAction } from '../database/QuickActionTable.ts';
import type { Home } from './home.ts';

/** Who answers: the action's own character, else the preferred one. Nobody when it is gone. */
export const characterOf = ({ characterId }: QuickAction, { character, characters }: Home): Character | undefined =>
  characterId ? characters.find(({ id }) => id === characterId) : character;

/** A new chat about a text from outside, its first message prepared. */
export async function openQuickActionChat(
  action: QuickAction,
  text: string,
  character: Character,
): Promise<ChatScreenParams> {
  const params = await buildChatScreenParamsFromCharacter(character, crypto.randomUUID(), null, action.instructions);
  return {
    ...params,
    defaultInput: action.prompt.replace('{{context}}', () => text),
    promptCacheId: `QA${action.id}`,
  };
}
