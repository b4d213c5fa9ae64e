import { UserPreferences } from '../../settings/UserPreferences.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { readPreferences } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export type StoredChat = Awaited<ReturnType<typeof readStoredChat>>;

export async function readStoredChat(core: SessionCore) {
  const database = await core.database();
  await core.draft.untilOthersClosed();
  // A reloaded chat shows as many messages as before: the user may be reading further up.
  const size = Math.max(PAGE_SIZE, core.state.entries.length);
  const [group, page, actions, preferences, defaultCharacterId] = await Promise.all([
    database.findChatHistoryGroupBySessionId(core.sessionId),
    database.findChatHistoryBySessionId(core.sessionId, 0, null, size),
    database.getAllQuickActions(),
    readPreferences(),
    UserPreferences.getDefaultCharIdSetting(),
  ]);
  const newest = page.at(-1);
  const unanswered = newest?.characterId === 'user' ? newest : undefined;
  await core.draft.open(page.length > 0);
  return { group, page, hasOlder: page.length === size, unanswered, actions, preferences, defaultCharacterId };
}
