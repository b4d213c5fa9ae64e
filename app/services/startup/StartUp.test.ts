import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import type { AppActivity } from '../../../phone/ports/appState.ts';
import { Emitter } from '../../../phone/ports/events.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { Database } from '../database/Database.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { UserService } from '../settings/UserService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AppLock } from './AppLock.ts';
import type { Destination } from './Destination.ts';
import { StartUp } from './StartUp.ts';

const appState = Object.assign(new Emitter<{ change: AppActivity }>(), { current: async () => 'active' as const });
const authenticate = vi.fn(async () => {});
connectPhone({
  ...withoutPage(),
  ...device.ports,
  appState,
  biometrics: { isOffered: async () => true, isEnrolled: async () => true, authenticate, enrolledIn: async () => null },
});

const { saveSetting } = UserSettingsService;
const fails = (message: string) => () => Promise.reject(new Error(message));

/** Starts the app with recorded screens. */
class Run {
  readonly navigated: Destination[] = [];
  readonly alerts: string[] = [];
  readonly lock = new AppLock();
  readonly startUp = new StartUp(
    {
      navigate: (target) => void this.navigated.push(target),
      alert: (title, message) => void this.alerts.push(`${title}: ${message}`),
    },
    this.lock,
  );
  readonly end = this.startUp.begin();

  /** "starting", "locked" or the first screen's name. */
  get shows(): string {
    const state = this.startUp.state.getState();
    return state.phase === 'open' ? state.first.screen : state.phase;
  }

  get first() {
    const state = this.startUp.state.getState();
    if (state.phase !== 'open') throw new Error(`It is ${state.phase}`);
    return state;
  }
}

let run: Run;
const start = () => {
  run = new Run();
  return run;
};
const settles = (screen: string) => vi.waitFor(() => expect(run.shows).toBe(screen));

beforeEach(async () => {
  authenticate.mockReset().mockResolvedValue();
  for (const key of [UserSettingKey.LOCK_APP_BIOMETRIC, UserSettingKey.START_SCREEN])
    await UserSettingsService.removeSetting(key);
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath: '/documents/m.gguf' });
});

afterEach(() => {
  run.end();
  vi.restoreAllMocks();
});

test.each([
  ['welcome', 'WelcomeScreen', false],
  ['history', 'WelcomeScreen', true],
  ['characters', 'CharacterSelectionScreen', false],
  ['chat', 'ChatScreen', false],
] as const)('the start screen "%s" leads to %s', async (setting, screen, withHistory) => {
  await saveSetting(UserSettingKey.START_SCREEN, setting);
  await UserService.setDefaultCharIdSetting('gone');
  start();
  await settles(screen);
  expect(run.first.withHistory).toBe(withHistory);
  if (run.first.first.screen === 'ChatScreen') expect(run.first.first.params.character.id).toBe('veyra');
});

test('a start screen that nobody knows is home', async () => {
  await phone.store.set(UserSettingKey.START_SCREEN, 'constructor');
  start();
  await settles('WelcomeScreen');
});

test('without a model the onboarding comes first, and the history stays closed', async () => {
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await saveSetting(UserSettingKey.START_SCREEN, 'history');
  start();
  await settles('SplashScreen');
  expect(run.first.withHistory).toBe(false);
});

test('text selected in another app comes before a notice that launched this one', async () => {
  await phone.notices.show({ id: 'veyra-horoscope-notif-id', title: 'Horoscopes', channelId: 'veyra-events' });
  await phone.control.pressNotice('veyra-horoscope-notif-id');
  await phone.control.selectText('a word');
  start();
  await settles('WelcomeScreen');
  expect(run.first.first.params).toEqual({ qaContext: 'a word' });
  expect(await phone.notices.launching()).not.toBeNull();
});

test('a launching notice that leads nowhere leaves the start screen', async () => {
  await phone.notices.show({ id: 'proactive-message-9999', title: 'Gone', channelId: 'veyra-chats' });
  await phone.control.pressNotice('proactive-message-9999');
  start();
  await settles('WelcomeScreen');
});

test('a failed lock keeps everything out until one passes', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  authenticate.mockImplementation(fails('cancelled'));
  start();
  await settles('locked');
  await phone.control.shareText('secret');
  await phone.notices.show({ id: 'veyra-horoscope-notif-id', title: 'Horoscopes', channelId: 'veyra-events' });
  await phone.control.pressNotice('veyra-horoscope-notif-id');
  await vi.waitFor(() => expect(authenticate.mock.calls.length).toBeGreaterThan(1));
  expect(run.shows).toBe('locked');
  expect(run.navigated).toEqual([]);

  authenticate.mockResolvedValue();
  appState.emit('change', 'active');
  await settles('WelcomeScreen');
  expect(run.first.first.params).toEqual({});
});

test('a check that the assistant or the lock view asked for opens the app, too', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  authenticate.mockImplementationOnce(fails('cancelled'));
  start();
  await settles('locked');
  await run.lock.localAuth();
  await settles('WelcomeScreen');
  expect(authenticate).toHaveBeenCalledTimes(2);
});

test('a notice that leads nowhere still unlocks the app', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  authenticate.mockImplementationOnce(fails('cancelled'));
  start();
  await settles('locked');
  await phone.notices.show({ id: 'other', title: 'Done', channelId: 'veyra-chats' });
  await phone.control.pressNotice('other');
  await settles('WelcomeScreen');
});

test('start, activation and a shared text ask for the lock once, and the text opens first', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  await phone.control.shareText('look at this');
  let pass = () => {};
  authenticate.mockReturnValue(
    new Promise((resolve) => {
      pass = resolve;
    }),
  );
  start();
  appState.emit('change', 'active');
  await settles('locked');
  pass();
  await settles('WelcomeScreen');
  expect(run.first.first.params).toEqual({ qaContext: 'look at this' });
  expect(authenticate).toHaveBeenCalledOnce();
});

test('the lock trusts for ten seconds, then asks again; a failure covers the screens until a check passes', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  start();
  await settles('WelcomeScreen');
  await phone.control.shareText('soon');
  await vi.waitFor(() => expect(run.navigated).toHaveLength(1));
  expect(authenticate).toHaveBeenCalledOnce();

  const later = Date.now() + 10_001;
  vi.spyOn(Date, 'now').mockImplementation(() => later);
  authenticate.mockImplementation(fails('cancelled'));
  appState.emit('change', 'active');
  await settles('locked');

  // The start screen may be another one by now.
  await saveSetting(UserSettingKey.START_SCREEN, 'characters');
  await run.lock.localAuth().then((passes) => expect(passes).toBe(false));
  expect(run.shows).toBe('locked');
  authenticate.mockResolvedValue();
  await run.lock.localAuth();
  await vi.waitFor(() => expect(run.shows).not.toBe('locked'));
  expect(run.shows).toBe('WelcomeScreen');
});

test('a phone without biometrics has no lock', async () => {
  await saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, true);
  authenticate.mockImplementation(fails('not_enrolled'));
  start();
  await settles('WelcomeScreen');
});

test('the notice of a chat message opens its chat, which now ends in the message', async () => {
  const database = await Database.getInstance();
  const due = Date.now() - 5 * 60_000;
  const earlier = { sessionId: '@ch_1', characterId: 'user', timestamp: due - 10 * 60_000, message: 'Bye' };
  await database.insertChatHistory(earlier);
  const [row] = await database.insertUnreadMessage(due, 'Are you there?', 'isabella', '@ch_1');
  const id = row?.insertId as number;
  await phone.notices.show({ id: `proactive-message-${id}`, title: 'Isabella', channelId: 'veyra-chats' });
  await phone.control.pressNotice(`proactive-message-${id}`);
  start();
  await settles('ChatScreen');
  expect(run.first.first.params).toMatchObject({ sessionId: '@ch_1', character: { id: 'isabella' } });
  expect(await database.findChatHistoryBySessionId('@ch_1')).toMatchObject([
    earlier,
    { message: '*[10 minutes passed]*', timestamp: due - 1000, characterId: 'isabella' },
    { message: 'Are you there?', timestamp: due, characterId: 'isabella' },
  ]);
  expect(await database.findUnreadMessageById(id)).toBeNull();
});

test('the notice of a message without a chat opens a new one that keeps it', async () => {
  start();
  await settles('WelcomeScreen');
  const [character] = (await import('../../models/characters/CHARACTERS.ts')).CHARACTERS;
  expect(await NotificationService.scheduleProactiveMessage(character as never, 'Hello!', null)).toBe(true);
  const id = (await phone.notices.scheduled()).find(({ notice }) => notice.body === 'Hello!')?.notice.id as string;
  await phone.control.dueNotice(id);
  await phone.control.pressNotice(id);
  await vi.waitFor(() => expect(run.navigated).toHaveLength(1));
  const { sessionId } = (run.navigated[0] as { params: ChatScreenParams }).params;
  expect(sessionId).toMatch(/^[\da-f-]{36}$/);
  const database = await Database.getInstance();
  expect(await database.findChatHistoryBySessionId(sessionId)).toMatchObject([{ message: 'Hello!' }]);
  expect(await database.findUnreadMessagesByCharacterId(character?.id as string)).toEqual([]);
});

test('a daily notice leads somewhere every time, and comes again', async () => {
  start();
  await settles('WelcomeScreen');
  await NotificationService.scheduleHoroscopeNotifications();
  for (const times of [1, 2]) {
    await phone.control.dueNotice('veyra-horoscope-notif-id');
    await phone.control.pressNotice('veyra-horoscope-notif-id');
    await vi.waitFor(() => expect(run.navigated).toHaveLength(times));
  }
  expect(run.navigated[1]).toEqual({ screen: 'HoroscopesScreen' });
  expect(await phone.notices.scheduled()).toHaveLength(1);
});

test('the shortcut opens a chat with its text in the input', async () => {
  start();
  await settles('WelcomeScreen');
  await phone.control.shortcut('Say hi');
  await vi.waitFor(() => expect(run.navigated[0]?.params).toMatchObject({ defaultInput: 'Say hi' }));
});

test('a start that fails says so, and nothing opens', async () => {
  vi.spyOn(Database, 'getInstance').mockRejectedValue(new Error('The disk is broken'));
  start();
  await vi.waitFor(() => expect(run.alerts).toEqual(['Error starting Veyra: The disk is broken']));
  await phone.control.shareText('hello');
  expect(run.shows).toBe('starting');
});
