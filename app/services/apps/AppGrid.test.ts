import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { ARCHIVES } from '../../config/downloads.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AppGrid, type MiniAppTile } from './AppGrid.ts';

const alerts = vi.spyOn(phone.alerts, 'show');

beforeEach(() => alerts.mockReset().mockResolvedValue(0));

/** Shows the grid with these enabled mini-apps. */
async function grid(...apps: MiniAppName[]): Promise<AppGrid> {
  await UserSettingsService.saveEnabledApps(apps);
  const shown = new AppGrid();
  shown.show();
  await vi.waitFor(() => expect(shown.state.getState().tiles).toHaveLength(apps.length), 10_000);
  return shown;
}

const tile = (shown: AppGrid, screen: string) =>
  shown.state.getState().tiles.find((known) => known.screen === screen) as MiniAppTile;
const screens = (shown: AppGrid) => shown.state.getState().tiles.map(({ screen }) => screen);

test('the order is stored, and a new mini-app comes first', async () => {
  const first = await grid('InferenceSettingsScreen', 'RoleplayScreen', 'TaskManagerAppScreen');
  first.arrange([...first.state.getState().tiles].reverse());
  await vi.waitFor(async () => expect(await phone.store.get('app-order-settings')).toContain('TaskManager'), 10_000);
  const second = await grid('InferenceSettingsScreen', 'RoleplayScreen', 'TaskManagerAppScreen', 'WallpaperAppScreen');
  expect(screens(second)).toEqual([
    'TaskManagerAppScreen',
    'WallpaperAppScreen',
    'RoleplayScreen',
    'InferenceSettingsScreen',
  ]);
});

test("an update keeps the user's files; after an error the dialog closes and an alert is shown", async () => {
  const own = `${APP_DATA_PATH}/voice-chat/own.txt`;
  await phone.files.makeFolder(`${APP_DATA_PATH}/voice-chat`);
  await phone.files.writeText(own, 'kept');
  const shown = await grid('VoiceChatAppScreen');
  const outdated = () => shown.state.getState().needsUpdate;
  expect(outdated()).toEqual(['VoiceChatAppScreen']);
  expect(shown.canOpen(tile(shown, 'VoiceChatAppScreen'))).toBe(false);

  let isThere = false;
  const asked: string[] = [];
  const { url } = await localServer(({ url: path = '' }, response) => {
    asked.push(path);
    response.writeHead(isThere || path === '/first' ? 200 : 404).end('model');
  });
  ARCHIVES['voice-chat-v2'] = {
    parts: [
      { path: 'kroko-en/en_encoder.onnx', url: `${url}/first` },
      { path: 'kroko-en/en_decoder.onnx', url: `${url}/second` },
    ],
  };
  await shown.updateApp(tile(shown, 'VoiceChatAppScreen'));
  expect(alerts).toHaveBeenCalledWith('Error', expect.any(String));
  expect(shown.state.getState()).toMatchObject({ updating: undefined, needsUpdate: ['VoiceChatAppScreen'] });

  isThere = true;
  await shown.updateApp(tile(shown, 'VoiceChatAppScreen'));
  expect(outdated()).toEqual([]);
  expect(asked, 'what has come already stays').toEqual(['/first', '/second', '/second']);
  expect(await phone.files.readText(own)).toBe('kept');
  expect(shown.canOpen(tile(shown, 'VoiceChatAppScreen'))).toBe(true);
});

test('a mini-app with data is uninstalled only after a question', async () => {
  const shown = await grid('InferenceSettingsScreen', 'VoiceChatAppScreen');
  await shown.disableApp('VoiceChatAppScreen');
  expect(screens(shown)).toHaveLength(2);
  alerts.mockResolvedValue(1);
  await shown.disableApp('VoiceChatAppScreen');
  expect(screens(shown)).toEqual(['InferenceSettingsScreen']);
  expect(await phone.files.exists(`${APP_DATA_PATH}/voice-chat`)).toBe(false);
  expect(await UserSettingsService.getEnabledApps()).toEqual(['InferenceSettingsScreen']);
});

test('the question names what is lost, and what needs the mini-app', async () => {
  const shown = await grid('DreamAppScreen', 'InferenceSettingsScreen');
  await shown.disableApp('LongTermMemoryScreen');
  expect(alerts.mock.calls[0]?.[1]).toMatch(/will be deleted\.\n\nWithout it you can't open Dream,/);
  await shown.disableApp('VeyraCloudScreen');
  expect(alerts.mock.calls[1]?.[1]).toBe('You will be signed out.');
});

test('a mini-app that is uninstalled while it is downloading is not installed later', async () => {
  const stop = vi.spyOn(phone.downloads, 'stop');
  let finish = () => {};
  const { url } = await localServer((_request, response) => {
    response.writeHead(200, { 'Content-Length': '10' }).write('half');
    finish = () => response.end('a model');
  });
  ARCHIVES['voice-chat-v2'] = { parts: [{ path: 'kroko-en/en_decoder.onnx', url: `${url}/slow` }] };
  const shown = await grid('InferenceSettingsScreen');
  await shown.resume(findApp('VoiceChatAppScreen') as MiniAppTile);
  await vi.waitFor(() => expect(screens(shown)).toHaveLength(2));
  alerts.mockResolvedValue(1);
  await shown.disableApp('VoiceChatAppScreen');
  finish();
  expect(stop).toHaveBeenCalled();
  expect(await phone.downloads.list()).toEqual([]);
  expect(screens(shown)).toEqual(['InferenceSettingsScreen']);
  expect(await UserSettingsService.getEnabledApps()).toEqual(['InferenceSettingsScreen']);
});

test('a missing dependency is shown', async () => {
  const shown = await grid('DreamAppScreen');
  expect(shown.canOpen(tile(shown, 'DreamAppScreen'))).toBe(false);
  expect(alerts).toHaveBeenCalledWith('Dependency not met', 'This app requires Long Term Memory to be installed.');
});
