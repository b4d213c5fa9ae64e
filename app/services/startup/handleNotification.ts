import type { Notice } from '../../../phone/ports/notices.ts';
import { Database } from '../database/Database.ts';
import {
  PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID,
  PROACTIVE_MESSAGE_NOTIF_ID_PREFIX,
  VEYRA_HOROSCOPE_NOTIF_ID,
} from '../notifications/noticeIds.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import type { Destination } from './Destination.ts';

/** The screen that a pressed notice opens, if any. */
export async function handleNotification({ id }: Notice): Promise<Destination | undefined> {
  if (id?.startsWith(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX)) {
    return proactiveChat(Number.parseInt(id.slice(PROACTIVE_MESSAGE_NOTIF_ID_PREFIX.length), 10));
  }
  if (id === VEYRA_HOROSCOPE_NOTIF_ID) return { screen: 'HoroscopesScreen' };
  if (id === PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID) return characterHub();
  return undefined;
}

async function proactiveChat(unreadId: number): Promise<Destination | undefined> {
  if (Number.isNaN(unreadId)) return undefined;
  const database = await Database.getInstance();
  const unread = await database.findUnreadMessageById(unreadId);
  if (!unread) return undefined;
  const { openUnreadMessage } = await import('./startupChats.ts');
  const params = await openUnreadMessage(unread);
  return params && { screen: 'ChatScreen', params };
}

async function characterHub(): Promise<Destination> {
  const apps = await UserSettingsService.getEnabledApps();
  if (apps.includes('PersonalityHubScreen')) return { screen: 'PersonalityHubScreen' };
  return { screen: 'BrowseAppsScreen', params: { showApp: 'PersonalityHubScreen' } };
}
