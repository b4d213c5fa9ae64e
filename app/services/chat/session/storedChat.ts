import { UserPreferences } from '../../settings/UserPreferences.ts';
import type { Draft } from '../turns/Draft.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { readPreferences } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export type StoredChat = Awaited<ReturnType<typeof readStoredChat>>;

/** Everything that is read before anything is seen, at once. */
export async function readStoredChat(core: SessionCore, draft: Draft) {
  const database = await core.database();
  const [group, page, unsent, actions, preferences, defaultCharacterId] = await Promise.all([
    database.findChatHistoryGroupBySessionId(core.sessionId),
    database.findChatHistoryBySessionId(core.sessionId, 0, null, PAGE_SIZE),
    draft.read(),
    database.getAllQuickActions(),
    readPreferences(),
    UserPreferences.getDefaultCharIdSetting(),
  ]);
  return { group, page, unsent, actions, preferences, defaultCharacterId };
}
