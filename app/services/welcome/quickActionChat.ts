import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import { withContext } from '../../models/quickActions.ts';
import { buildChatScreenParamsFromCharacter } from '../characters/buildChatScreenParams.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { fillPlaceholders } from '../chat/prompts/placeholders.ts';
import { marksOf } from '../chat/turns/ownWords.ts';
import type { QuickAction } from '../database/QuickActionTable.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Home } from './home.ts';

/** The action's own character, else the default one. If it was deleted or is hidden, the assistant answers. */
export const characterOf = ({ characterId }: QuickAction, { character, characters }: Home): Character | undefined =>
  characterId ? (characters.find(({ id }) => id === characterId) ?? (character && VEYRA)) : character;

/** A new chat about a text from another app, with a prepared first message. */
export async function openQuickActionChat(
  action: QuickAction,
  text: string,
  character: Character,
): Promise<ChatScreenParams> {
  const [setUp] = await UserSettingsService.getInferenceSettings(character.id);
  // Placeholders are filled first, so that the other app's text isn't changed.
  const prompt = fillPlaceholders(action.prompt, setUp, character);
  const params = await buildChatScreenParamsFromCharacter(character, crypto.randomUUID(), null, action.instructions);
  return {
    ...params,
    defaultInput: withContext(prompt, text),
    sharedMarks: marksOf(text),
    promptCacheId: `QA${action.id}`,
  };
}
