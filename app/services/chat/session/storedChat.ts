import { UserPreferences } from '../../settings/UserPreferences.ts';
import { PAGE_SIZE } from '../turns/olderMessages.ts';
import { readPreferences } from '../turns/preferences.ts';
import type { SessionCore } from './SessionCore.ts';

export type StoredChat = Awaited<ReturnType<typeof readStoredChat>>;

export async function readStoredChat(core: SessionCore) {
  const database = await core.database();
  await core.draft.untilOthersClosed();
  const [group, page, actions, preferences, defaultCharacterId] = await Promise.all([
    database.findChatHistoryGroupBySessionId(core.sessionId),
    database.findChatHistoryBySessionId(core.sessionId, 0, null, PAGE_SIZE),
    database.getAllQuickActions(),
    readPreferences(),
    UserPreferences.getDefaultCharIdSetting(),
  ]);
  const newest = page.at(-1);
  const unanswered = newest?.characterId === 'user' ? newest : undefined;
  await core.draft.open(page.length > 0);
  return { group, page, unanswered, actions, preferences, defaultCharacterId };
}
