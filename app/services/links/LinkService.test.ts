import { expect, test, vi } from 'vitest';
import { withoutPage } from '../../../phone/device/shared/withoutPage.ts';
import { connectPhone, phone } from '../../../phone/ports/phone.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { LinkService } from './LinkService.ts';

const open = vi.fn(async (address: string) => {
  if (!/^https?:/.test(address)) throw new Error('Nothing opens that');
});
connectPhone({ ...withoutPage(), ...device.ports, links: { open } });

test('links open mini-apps, the list of mini-apps, the calendar or other apps', async () => {
  await UserSettingsService.saveEnabledApps(['DreamAppScreen']);
  const navigate = vi.fn();
  await LinkService.openLink('veyra://app/DreamAppScreen', { navigate });
  await LinkService.openLink('veyra://app/PythonAppScreen', { navigate });
  expect(navigate.mock.calls).toEqual([
    ['DreamAppScreen', {}],
    ['BrowseAppsScreen', { showApp: 'PythonAppScreen' }],
  ]);

  const openEvent = vi.spyOn(phone.calendar, 'open').mockResolvedValue();
  await LinkService.openLink('veyra://calendar/event/7', null);
  expect(openEvent).toHaveBeenCalledWith('event/7');

  await LinkService.openLink('https://example.org');
  expect(open).toHaveBeenCalledWith('https://example.org');
});

test("if a link can't be opened, the error contains the link and the reason", async () => {
  const told = 'Could not open link: veyra://app/DreamAppScreen; Nothing opens that';
  await expect(LinkService.openLink('veyra://app/DreamAppScreen')).rejects.toThrow(told);
});
