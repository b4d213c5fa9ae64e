import { phone } from '../../../phone/ports/phone.ts';
import {
  VEYRA_EVENTS_CHAT_CHANNEL,
  VEYRA_EVENTS_NOTIF_CHANNEL,
  VEYRA_NOTIF_TASKMGR_CHANNEL,
} from '../../config/channels.ts';
import { t } from '../../i18n/translation.ts';
import type { Character } from '../../models/characters/Character.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import {
  PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID,
  PROACTIVE_MESSAGE_NOTIF_ID_PREFIX,
  VEYRA_HOROSCOPE_NOTIF_ID,
} from './noticeIds.ts';

const HIGH = 4;
const LOW = 2;

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

type Range = [shortest: number, longest: number];

const PROACTIVE_DELAYS: Record<string, Range> = {
  frequent: [HOUR, 3 * HOUR],
  moderate: [3 * HOUR, DAY],
  sporadic: [DAY, 7 * DAY],
};
const OTHER_PROACTIVE_DELAY: Range = [HOUR, DAY];
const HUB_DELAY: Range = [3 * DAY, 7 * DAY];

const HOROSCOPE_HOUR = 8;

/** Means "no limit" in the database. */
const ALL = -1;

const press = { pressAction: 'default' } as const;

/** Shows and schedules notifications. `handleNotification` handles a press on them. */
export class NotificationService {
  static async createNotificationChannels(): Promise<void> {
    const { notices } = phone;
    await notices.createChannel({ id: VEYRA_EVENTS_NOTIF_CHANNEL, name: 'Veyra Events & Reminders', sound: 'default' });
    await notices.createChannel({ id: VEYRA_EVENTS_CHAT_CHANNEL, name: 'Veyra Chat Notifications', importance: HIGH });
    await notices.createChannel({
      id: VEYRA_NOTIF_TASKMGR_CHANNEL,
      name: 'Veyra Task Manager Notifications',
      importance: LOW,
    });
  }

  static notifyVeyraCompletedResponse(): Promise<void> {
    return tellReady(t('Veyra has finished typing her response. Tap to switch back to the chat screen.'));
  }

  static notifyVeyraCompletedGeneratingImage(): Promise<void> {
    return tellReady(t('Veyra has finished generating the image. Tap to view it.'));
  }

  static async requestPermission(): Promise<void> {
    await phone.permissions.request('notifications');
  }

  /**
   * Schedules a message of a character, by default at a random time. Returns false if there is an unread message, or after an
   * error.
   */
  static async scheduleProactiveMessage(
    character: Character,
    text: string,
    sessionId: string | null,
    time?: number,
  ): Promise<boolean> {
    try {
      const database = await Database.getInstance();
      if ((await database.findUnreadMessagesByCharacterId(character.id)).length) {
        console.log(`proactive message for character ${character.id} already scheduled`);
        return false;
      }
      const at = time ?? Date.now() + delayWithin(await proactiveDelay());
      await scheduleMessage(character, { text, sessionId, at });
      return true;
    } catch (error) {
      console.warn('No proactive message was scheduled:', error);
      return false;
    }
  }

  /**
   * Schedules missing notifications for future messages, and removes all of hidden characters. Messages that are
   * later than the current settings allow get a new time. This happens after a wrong clock or a change of the settings.
   */
  static async renewMessageNotices(): Promise<void> {
    const database = await Database.getInstance();
    const [messages, scheduled, { visible }, delay] = await Promise.all([
      database.getAllUnreadMessages(0, ALL, Number.MAX_SAFE_INTEGER),
      scheduledIds(),
      readLibrary(),
      proactiveDelay(),
    ]);
    for (const { id, characterId, message, timestamp } of messages) {
      const notice = PROACTIVE_MESSAGE_NOTIF_ID_PREFIX + id;
      const character = visible.find((one) => one.id === characterId);
      // It may be on show already.
      if (!character) await phone.notices.cancel(notice);
      if (timestamp <= Date.now()) continue;
      const isTooLate = timestamp > Date.now() + delay[1];
      const at = isTooLate ? Date.now() + delayWithin(delay) : timestamp;
      if (isTooLate) await database.setUnreadMessageTime(id, at);
      if (character && (isTooLate || !scheduled.has(notice))) {
        await scheduleNotice(character, { id, text: message, at });
      }
    }
  }

  /** Schedules a reminder of the character hub in a few days, unless there is one. Never throws errors. */
  static async schedulePersonalityHubNotifications(): Promise<void> {
    try {
      await NotificationService.requestPermission();
      if ((await scheduledIds()).has(PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID)) {
        console.log('personality hub notification already scheduled');
        return;
      }
      await phone.notices.schedule(
        {
          ...press,
          id: PERSONALITY_HUB_NEW_CONTENT_NOTIF_ID,
          channelId: VEYRA_EVENTS_NOTIF_CHANNEL,
          title: t('Personalities Hub'),
          body: t('New characters are available on the Personalities Hub! Chat with them now?'),
          largeIcon: 'apps/personalityhub/icon.webp',
        },
        { at: Date.now() + delayWithin(HUB_DELAY) },
      );
    } catch (error) {
      console.warn('No personality hub notification was scheduled:', error);
    }
  }

  static async scheduleAllNotifications(): Promise<void> {
    const apps = await UserSettingsService.getEnabledApps();
    if (apps.includes('PersonalityHubScreen')) void NotificationService.schedulePersonalityHubNotifications();
  }

  /** Schedules a notification for every morning, starting tomorrow. */
  static async scheduleHoroscopeNotifications(): Promise<void> {
    await NotificationService.requestPermission();
    const tomorrow = new Date();
    tomorrow.setDate(tomorrow.getDate() + 1);
    await phone.notices.schedule(
      {
        ...press,
        id: VEYRA_HOROSCOPE_NOTIF_ID,
        channelId: VEYRA_EVENTS_NOTIF_CHANNEL,
        title: t('My Horoscopes'),
        body: t('Your horoscope for today is ready!'),
        largeIcon: 'apps/horoscopes/icon.webp',
      },
      { at: tomorrow.setHours(HOROSCOPE_HOUR, 0, 0, 0), repeat: 'daily' },
    );
    console.log('Horoscope notification scheduled for tomorrow at 8am');
  }

  static cancelHoroscopeNotifications(): Promise<void> {
    return phone.notices.cancel(VEYRA_HOROSCOPE_NOTIF_ID);
  }
}

async function tellReady(body: string): Promise<void> {
  await phone.notices.show({
    ...press,
    channelId: VEYRA_EVENTS_CHAT_CHANNEL,
    title: t('Veyra is ready!'),
    body,
    category: 'social',
    importance: HIGH,
  });
}

async function proactiveDelay(): Promise<Range> {
  const frequency = await UserSettingsService.getSetting(UserSettingKey.PROACTIVE_CHAT_FREQUENCY_SETTING);
  return PROACTIVE_DELAYS[frequency] ?? OTHER_PROACTIVE_DELAY;
}

async function scheduledIds(): Promise<Set<string>> {
  return new Set((await phone.notices.scheduled()).map(({ notice }) => notice.id));
}

/** Stores the message, and schedules its notification. If that fails, the message is deleted again. */
async function scheduleMessage(
  character: Character,
  { text, sessionId, at }: { text: string; sessionId: string | null; at: number },
): Promise<void> {
  const database = await Database.getInstance();
  const [inserted] = await database.insertUnreadMessage(at, text, character.id, sessionId);
  const id = inserted?.insertId as number;
  try {
    await scheduleNotice(character, { id, text, at });
  } catch (error) {
    await database.deleteUnreadMessageById(id);
    throw error;
  }
  console.log(`${character.charCard.data.name}: scheduled a proactive message`);
}

async function scheduleNotice(
  { charCard, imageName }: Character,
  { id, text, at }: { id: number; text: string; at: number },
): Promise<void> {
  const notice = {
    ...press,
    id: PROACTIVE_MESSAGE_NOTIF_ID_PREFIX + id,
    channelId: VEYRA_EVENTS_CHAT_CHANNEL,
    title: charCard.data.name,
    body: text,
    largeIcon: imageName,
  };
  await phone.notices.schedule(notice, { at });
}

/** A random time in milliseconds, both limits included. */
function delayWithin([shortest, longest]: Range): number {
  return shortest + Math.floor(Math.random() * (longest - shortest + 1));
}
