import { expect, test, vi } from 'vitest';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AppBrowser, FEATURED_APPS } from './AppBrowser.ts';

test('what needs a service that is not set up says so, and is not among the featured', () => {
  const { HoroscopesScreen } = new AppBrowser((text) => text).states.getState();
  expect(HoroscopesScreen?.hindrance).toBe("Its service isn't set up.");
  expect(FEATURED_APPS.map(({ screen }) => screen)).not.toContain('PersonalityHubScreen');
});

test('a browser that shows again takes over what another one has installed', async () => {
  await UserSettingsService.saveEnabledApps([]);
  const browser = new AppBrowser((text) => text);
  // It began the download, and another one has heard of its end.
  browser.states.setState({ WallpaperAppScreen: { downloadedPercent: 40, installing: false } });
  browser.states.setState({ MiroStatScreen: { downloadedPercent: 40, installing: false } });
  await UserSettingsService.saveEnabledApps(['WallpaperAppScreen']);
  await browser.readStates();
  await vi.waitFor(() => expect(browser.states.getState().WallpaperAppScreen?.downloadedPercent).toBe(100));
  expect(browser.states.getState().MiroStatScreen).toBeUndefined();
});
