import { expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { UserPreferences } from '../settings/UserPreferences.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ContextExtension } from './ContextExtension.ts';
import { MirostatSettings } from './MirostatSettings.ts';

const { saveSetting, getSetting } = UserSettingsService;

test('a field typed in before the stored values arrive leaves the other one its own', async () => {
  await saveSetting(UserSettingKey.G_ATTN_N, 4);
  await saveSetting(UserSettingKey.G_ATTN_W, 1024);
  const extension = new ContextExtension();
  const opening = extension.load();
  extension.change({ n: '8' });
  await opening;
  expect(extension.values).toMatchObject({ n: '8', w: '1024' });
  expect(extension.leave()).toBe(true);
  await vi.waitFor(async () => expect(await getSetting(UserSettingKey.G_ATTN_N)).toBe(8));
  expect(await getSetting(UserSettingKey.G_ATTN_W)).toBe(1024);
});

test('a page that goes out of view keeps what is valid, and says nothing', async () => {
  const show = vi.spyOn(phone.alerts, 'show');
  await saveSetting(UserSettingKey.G_ATTN_N, 4);
  const extension = new ContextExtension();
  await extension.load();
  extension.change({ n: 'many' });
  expect(extension.keep()).toBe(false);
  extension.change({ n: '16' });
  expect(extension.keep()).toBe(true);
  await vi.waitFor(async () => expect(await getSetting(UserSettingKey.G_ATTN_N)).toBe(16));
  expect(show).not.toHaveBeenCalled();
});

test('a field that is empty when the screen is left keeps its stored value', async () => {
  await UserPreferences.setMirostatTauSetting(3);
  const settings = new MirostatSettings();
  await settings.open();
  settings.set('tau', '');
  settings.set('eta', '0.3');
  settings.leave();
  await vi.waitFor(async () => expect(await UserPreferences.getMirostatEtaSetting()).toBe(0.3));
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(await UserPreferences.getMirostatTauSetting()).toBe(3);
});
