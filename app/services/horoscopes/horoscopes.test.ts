import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import type { AppActivity } from '../../../phone/ports/appState.ts';
import { Emitter } from '../../../phone/ports/events.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { VendorServer } from '../../../tests/support/vendorServer.ts';
import type { DrawerEntry } from '../history/DrawerEntry.ts';

const vendor = await VendorServer.start();
globalThis.veyraConfig = { VEYRA_API_URL: vendor.url };
const { Horoscopes } = await import('./Horoscopes.ts');
const { buildAstrologerChat } = await import('./astrologer.ts');
const { openStoredChat } = await import('../history/openChat.ts');
const { Database } = await import('../database/Database.ts');
const { HOROSCOPES_APP } = await import('../../models/apps/VEYRA_APPS.ts');

const alerts = vi.fn(async () => 0);
beforeEach(() => {
  vi.restoreAllMocks();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
});
afterAll(() => vendor.close());

async function open() {
  const horoscopes = new Horoscopes();
  await horoscopes.load();
  return horoscopes;
}
const signs = async () => (await open()).state.getState().pages?.map(({ sign }) => sign);

test('the sign that the user has read comes first at the next visit', async () => {
  expect(await signs()).toEqual(['aries', 'taurus', 'gemini']);
  const horoscopes = await open();
  const [aries, taurus, gemini] = horoscopes.state.getState().pages ?? [];
  vi.useFakeTimers();
  horoscopes.onPageShown(aries);
  await vi.advanceTimersByTimeAsync(900);
  horoscopes.onPageShown(gemini);
  await vi.advanceTimersByTimeAsync(1000);
  horoscopes.onPageShown(taurus);
  horoscopes.onPageShown();
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await signs()).toEqual(['gemini', 'aries', 'taurus']));
});

test('the texts of a new day are loaded when the user looks at them, and have their own date', async () => {
  const appState = Object.assign(new Emitter<{ change: AppActivity }>(), { current: async () => 'active' as const });
  connectPhone({ ...withoutPage(), ...device.ports, appState });
  const horoscopes = new Horoscopes();
  const day = () => horoscopes.state.getState().date.toDateString();
  const load = vi.spyOn(horoscopes, 'load');
  const stop = horoscopes.follow();
  await vi.waitFor(() => expect(horoscopes.state.getState().pages).toHaveLength(3));
  const today = day();
  appState.emit('change', 'active');
  await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(1));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 });
  expect(day()).toBe(today);
  appState.emit('change', 'active');
  await vi.waitFor(() => expect(day()).not.toBe(today));
  expect(load).toHaveBeenCalledTimes(2);
  stop();
  vi.useRealTimers();
});

test('errors and answers without horoscopes are shown, until another attempt succeeds', async () => {
  vendor.refusal = { status: 500, body: '' };
  const refused = await open();
  expect(refused.state.getState()).toMatchObject({
    isBusy: false,
    pages: null,
    error: 'Error fetching horoscope data. Error: 500 - Internal Server Error',
  });
  vendor.refusal = null;
  await refused.load();
  expect(refused.state.getState()).toMatchObject({ isBusy: false, pages: { length: 3 }, error: null });
  const { horoscopes } = vendor;
  for (const answer of [{ error: 'closed' }, [null, { sign: 'aries' }]]) {
    vendor.horoscopes = answer;
    expect((await open()).state.getState().error).toBe('The answer holds no horoscopes.');
  }
  vendor.horoscopes = horoscopes;
});

test('the switch is reset if scheduling fails, and switched off when the mini-app is uninstalled', async () => {
  const isOn = async () => (await open()).state.getState().notifies;
  const horoscopes = await open();
  vi.spyOn(phone.notices, 'schedule').mockRejectedValueOnce(new Error('No notices today'));
  await horoscopes.toggleHoroscopeNotifications(true);
  expect(alerts).toHaveBeenCalledWith('Error', 'No notices today');
  expect([horoscopes.state.getState().notifies, await isOn()]).toEqual([false, false]);

  await horoscopes.toggleHoroscopeNotifications(true);
  expect([await isOn(), await phone.notices.scheduled()]).toMatchObject([true, { length: 1 }]);
  await HOROSCOPES_APP.onUninstall?.();
  expect([await isOn(), await phone.notices.scheduled()]).toEqual([false, []]);
});

test('the chat with the astrologer can be reopened with its horoscope', async () => {
  const page = { sign: 'leo', horoscope: 'Roar.', horoscopeText: 'The lion $& roars.' };
  const { sessionId, displayPrompt, chatName, character } = buildAstrologerChat(page);
  expect(character.charCard.data.first_mes).toMatch(/you are a leo\. .+ today\.\n {4}\nThe lion \$& roars\.$/);
  await (await Database.getInstance()).insertOrUpdateChatHistoryGroup({
    sessionId,
    name: chatName,
    displayPrompt,
    characterId: character.id,
    overrideGreeting: null,
    overrideScene: null,
    created: Date.now(),
    roleplayId: null,
    metaData: null,
  });
  const entry = { sessionId, characterId: character.id, displayName: chatName } as DrawerEntry;
  const again = await openStoredChat(entry, []);
  expect(again).toMatchObject({ sessionId, chatName: 'Vedoreri', displayPrompt: page.horoscopeText });
  expect(again.character.charCard.data.first_mes).toBe(page.horoscopeText);
});
