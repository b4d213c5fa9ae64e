import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA } from '../../models/characters/CHARACTERS.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { NotificationService } from './NotificationService.ts';

const { scheduleProactiveMessage, scheduleHoroscopeNotifications, cancelHoroscopeNotifications } = NotificationService;
const HOUR = 3_600_000;

const unread = async () => (await Database.getInstance()).findUnreadMessagesByCharacterId('veyra');

beforeEach(async () => {
  vi.restoreAllMocks();
  for (const { notice } of await phone.notices.scheduled()) await phone.notices.cancel(notice.id);
  await (await Database.getInstance()).deleteAllUnreadMessages();
  await phone.control.permission('notifications', true);
});

test.each([
  ['frequent', 1, 3],
  ['sporadic', 24, 168],
  ['whatever', 1, 24],
])('with the frequency "%s", a message is scheduled in %i to %i hours', async (frequency, shortest, longest) => {
  await UserSettingsService.saveSetting(UserSettingKey.PROACTIVE_CHAT_FREQUENCY_SETTING, frequency as never);
  for (const [random, hours] of [
    [0, shortest],
    [0.999_999_999_999, longest],
  ] as const) {
    vi.spyOn(Math, 'random').mockReturnValue(random);
    vi.spyOn(Date, 'now').mockReturnValue(1e12);
    expect(await scheduleProactiveMessage(VEYRA, 'Hi', null)).toBe(true);
    vi.restoreAllMocks();
    const [{ notice, at } = expect.fail()] = await phone.notices.scheduled();
    expect(at - 1e12).toBe(hours * HOUR);
    expect(await unread()).toMatchObject([{ timestamp: at, message: 'Hi' }]);
    await phone.notices.cancel(notice.id);
    await (await Database.getInstance()).deleteAllUnreadMessages();
  }
});

test('a character has at most one scheduled message, and none after an error', async () => {
  vi.spyOn(phone.notices, 'schedule').mockRejectedValueOnce(new Error('No more notices'));
  expect(await scheduleProactiveMessage(VEYRA, 'Lost', null)).toBe(false);
  expect(await unread()).toEqual([]);
  expect(await scheduleProactiveMessage(VEYRA, 'First', '@ch_1')).toBe(true);
  expect(await scheduleProactiveMessage(VEYRA, 'Second', null)).toBe(false);
  expect(await unread()).toMatchObject([{ message: 'First', sessionId: '@ch_1' }]);
  await phone.control.dueNotice((await phone.notices.scheduled())[0]?.notice.id as string);
  expect(await scheduleProactiveMessage(VEYRA, 'Not read yet', null)).toBe(false);
});

test('messages that are scheduled too late get a new time', async () => {
  await UserSettingsService.saveSetting(UserSettingKey.PROACTIVE_CHAT_FREQUENCY_SETTING, 'frequent');
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 365 * 24 * HOUR);
  await scheduleProactiveMessage(VEYRA, 'Hi', null);
  vi.restoreAllMocks();
  await NotificationService.renewMessageNotices();
  const [{ at } = expect.fail(), ...others] = await phone.notices.scheduled();
  expect(others).toEqual([]);
  expect(at).toBeLessThanOrEqual(Date.now() + 3 * HOUR);
  expect(await unread()).toMatchObject([{ timestamp: at }]);
});

test('there is only one daily horoscope notification at eight', async () => {
  await scheduleHoroscopeNotifications();
  await scheduleHoroscopeNotifications();
  const [horoscope, ...others] = await phone.notices.scheduled();
  expect(others).toEqual([]);
  expect(horoscope).toMatchObject({ repeat: 'daily' });
  const at = new Date(horoscope?.at ?? 0);
  expect([at.getHours(), at.getMinutes(), at.getDate()]).toEqual([8, 0, new Date(Date.now() + 24 * HOUR).getDate()]);
  await cancelHoroscopeNotifications();
  expect(await phone.notices.scheduled()).toEqual([]);
});
