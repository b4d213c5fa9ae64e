/*
 * Exercises the models behind the settings page against a test device: a change must reach the
 * store, a failed one must go back, and the lock must hold. Biometrics are mocks that agree by
 * default, and single tests turn the next answer into a refusal or a failure. Alerts are spied on,
 * so the recorded calls tell what the user was told. A second instance or a direct `getSetting`
 * shows what was really stored, as opposed to what an instance merely holds.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { ChatLook } from './ChatLook.ts';
import { Preferences } from './Preferences.ts';
import { UserService } from './UserService.ts';
import { UserSettingKey } from './UserSettingKey.ts';
import { UserSettingsService } from './UserSettingsService.ts';
import { Wallpaper } from './Wallpaper.ts';

const isOffered = vi.fn(async () => true);
const isEnrolled = vi.fn(async () => true);
const authenticate = vi.fn(async () => {});
const biometrics = { isOffered, isEnrolled, authenticate, enrolledIn: async () => null };
// The later entry wins, so these mocks replace whatever biometrics the two spreads bring.
connectPhone({ ...withoutPage(), ...device.ports, biometrics });
const { getSetting } = UserSettingsService;

const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
/**
 * Makes the next write alone reject. The one after it goes through again, which the test of two
 * quick changes relies on.
 */
const fail = () => vi.spyOn(phone.store, 'set').mockRejectedValueOnce(new Error('No space left'));

// Forgets the calls but keeps the resolved 0, so the counts start anew in each test.
beforeEach(() => void alerts.mockClear());

test('what is changed is stored, and shows when the page opens again', async () => {
  const page = new Preferences();
  await page.load();
  expect(page.state.getState().values).toMatchObject({ startScreen: 'welcome', enterKeySends: true, language: null });
  await page.changeNow('startScreen', 'chat');
  await page.changeNow('enterKeySends', false);
  // English is in use already.
  await page.pickUILanguage('en');
  expect(alerts).not.toHaveBeenCalled();
  await page.pickUILanguage('es');
  // The first pick differed from the shown 'en' and from the language in use, so it asked about a
  // restart. This one equals the shown value and ends at once, which leaves one alert.
  await page.pickUILanguage('es');
  expect(alerts).toHaveBeenCalledOnce();
  const later = new Preferences();
  await later.load();
  expect(later.state.getState().values).toMatchObject({ startScreen: 'chat', enterKeySends: false, language: 'es' });
});

test('what can’t be stored goes back, unless it was changed again', async () => {
  const page = new Preferences();
  await page.load();
  fail();
  await page.changeNow('haptics', false);
  expect(page.state.getState().values.haptics).toBe(true);
  expect(alerts).toHaveBeenCalledWith('Error', 'No space left');
  fail();
  // Both values are shown before the first write fails. By then the field holds 'characters'
  // instead of 'history', so the failed change puts nothing back.
  await Promise.all([page.changeNow('startScreen', 'history'), page.changeNow('startScreen', 'characters')]);
  expect(page.state.getState().values.startScreen).toBe('characters');
  expect(await getSetting(UserSettingKey.START_SCREEN)).toBe('characters');
});

test('nobody is locked out, and a lock keeps others from changing what it guards', async () => {
  const page = new Preferences();
  alerts.mockClear();
  isOffered.mockResolvedValueOnce(false);
  await page.toggleUseAppLockBiometrics(true);
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining("This browser can't check"));
  // The user cancels the browser's prompt.
  isEnrolled.mockResolvedValueOnce(false);
  // This ends without a message, so the count below is still the one alert from the refusal above.
  await page.toggleUseAppLockBiometrics(true);
  expect(alerts).toHaveBeenCalledOnce();
  expect(page.state.getState().values.biometricLock).toBe(false);
  expect(await getSetting(UserSettingKey.LOCK_APP_BIOMETRIC)).toBe(false);
  await page.toggleUseAppLockBiometrics(true);
  expect(await getSetting(UserSettingKey.LOCK_APP_BIOMETRIC)).toBe(true);
  // Turning the lock off skips both checks made for turning it on, so this answer doesn't stop it
  // there. What decides is the unlock, which fails while `authenticate` rejects.
  isEnrolled.mockResolvedValue(false);
  authenticate.mockRejectedValueOnce(new Error('cancelled'));
  await page.toggleUseAppLockBiometrics(false);
  expect(page.state.getState().values.biometricLock).toBe(true);
  authenticate.mockRejectedValueOnce(new Error('cancelled'));
  expect(await page.changeNow('showsNsfw', true)).toBe(false);
  expect(await getSetting(UserSettingKey.SHOW_NSFW)).toBe(false);
  await page.toggleUseAppLockBiometrics(false);
  expect(await getSetting(UserSettingKey.LOCK_APP_BIOMETRIC)).toBe(false);
});

const { CHAT_TEXT_COLOUR, CHAT_TEXT_CHAR_COLOUR, CHAT_BG_COVER_OPACITY } = UserSettingKey;

// A colour passes as six hex digits in either case or as an empty text, while '#fff' and a
// trailing space fail. For the opacity, words after the number do no harm, but 1.5 and an empty
// text are refused.
test.each([
  [CHAT_TEXT_COLOUR, '#A0b1c2', true],
  [CHAT_TEXT_COLOUR, '', true],
  [CHAT_TEXT_CHAR_COLOUR, '#fff', false],
  [CHAT_TEXT_CHAR_COLOUR, '#a0b1c2 ', false],
  [CHAT_BG_COVER_OPACITY, '0', true],
  [CHAT_BG_COVER_OPACITY, ' .5 or so', true],
  [CHAT_BG_COVER_OPACITY, '1.5', false],
  [CHAT_BG_COVER_OPACITY, '', false],
] as const)('%s "%s" lets the user leave: %s', async (key, text, isValid) => {
  const look = new ChatLook();
  await look.load();
  look.change({ [key]: text });
  expect(look.leave()).toBe(isValid);
  expect(Object.keys(look.state.getState().errors)).toEqual(isValid ? [] : [key]);
});

test('only what was changed is stored', async () => {
  const save = vi.spyOn(UserSettingsService, 'saveSetting');
  const look = new ChatLook();
  // The load fails, yet the defaults then on show must not be stored: one save is expected, for
  // the opacity.
  vi.spyOn(phone.store, 'getMany').mockRejectedValueOnce(new Error('Busy'));
  await look.load();
  look.change({ [CHAT_BG_COVER_OPACITY]: '0,25' });
  look.leave();
  // `leave` answers before the write is done, so the test polls. The typed '0,25' must arrive as
  // the number 0.25.
  await vi.waitFor(async () => expect(await getSetting(CHAT_BG_COVER_OPACITY)).toBe(0.25));
  expect(save).toHaveBeenCalledOnce();
});

test('a wallpaper takes the place of the old one, or the old one stays, until it is removed', async () => {
  const folder = '/documents/app-data/wallpaper';
  const names = async () => (await phone.files.list(folder)).map(({ name }) => name);
  // Puts a file into the caches and lets the next picture choice return it, so one call serves one
  // selection.
  const pick = async (name: string) => {
    await phone.files.writeText(`/caches/${name}`, name);
    const files = [{ name, uri: `file:///caches/${name}`, size: 1 }];
    vi.spyOn(phone.images, 'pick').mockResolvedValueOnce({ cancelled: false, files });
  };
  const picture = new Wallpaper();
  await pick('sea.png');
  await picture.selectCharacterBgImage();
  await pick('hills.png');
  vi.spyOn(phone.files, 'copy').mockRejectedValueOnce(new Error('No space left'));
  await picture.selectCharacterBgImage();
  expect(alerts).toHaveBeenLastCalledWith('Error', 'No space left');
  expect(await names()).toEqual(['sea.png']);
  expect(picture.state.getState().wallpaper).toContain('sea.png');
  await pick('hills.png');
  vi.spyOn(phone.images, 'isPicture').mockResolvedValueOnce(false);
  await picture.selectCharacterBgImage();
  expect(await names()).toEqual(['sea.png']);
  await pick('hills.png');
  await picture.selectCharacterBgImage();
  expect(await names()).toEqual(['hills.png']);
  await picture.removeWallpaper();
  expect([await names(), picture.state.getState().wallpaper]).toEqual([[], null]);
  // No wallpaper is left to remove here, and the call must still resolve.
  await UserService.disableApp('WallpaperAppScreen');
});
