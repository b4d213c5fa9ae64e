import { DEFAULT_PERSONA } from '../../../models/User.ts';
import { readLibrary } from '../../characters/getAllCharacters.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { createNewMemoriesForSession } from './createNewMemoriesForSession.ts';

/** As many may have been left without closing them. */
const NEWEST_CHATS = 3;

/** Remembers the ends of chats whose page was closed before that was done. `openId` is the chat that goes on. */
export async function finishTalks(openId = ''): Promise<void> {
  const { MEMORY } = await Database.getInstance();
  const chats = await MEMORY.findChatsWithRest(openId, NEWEST_CHATS);
  if (!chats.length) return;
  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.LTM_DISABLED_CHAR_IDS,
    UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS,
  ]);
  const forgetful = Object.values(settings).flat();
  const { everybody } = await readLibrary();
  for (const { sessionId, characterId } of chats) {
    const character = everybody.find(({ id }) => id === characterId);
    if (!character || forgetful.includes(character.id)) continue;
    const [setUp] = await UserSettingsService.getInferenceSettings(character.id);
    await createNewMemoriesForSession(sessionId, setUp?.persona ?? DEFAULT_PERSONA, character, true);
  }
}
