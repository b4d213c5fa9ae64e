/*
 * Checks AppBrowser through its public store and the featured list. The first case reads states
 * present straight after construction; the second puts stale progress into the store and expects
 * readStates to bring it in line with the saved settings.
 */
import { expect, test, vi } from 'vitest';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { AppBrowser, FEATURED_APPS } from './AppBrowser.ts';

test('mini-apps without a configured server are marked, and not featured', () => {
  const { HoroscopesScreen } = new AppBrowser().states.getState();
  expect(HoroscopesScreen?.blockedReason).toBe("Its service isn't set up.");
  expect(FEATURED_APPS.map(({ screen }) => screen)).not.toContain('PersonalityHubScreen');
});

// Both entries start at 40 percent, but only WallpaperAppScreen is saved as enabled, so it must
// rise to 100 while MiroStatScreen loses its entry.
test('the list is updated when it is shown again after an installation elsewhere', async () => {
  await UserSettingsService.saveEnabledApps([]);
  const browser = new AppBrowser();
  // This instance has started the download, and another one has completed it.
  browser.states.setState({ WallpaperAppScreen: { downloadedPercent: 40, installing: false } });
  browser.states.setState({ MiroStatScreen: { downloadedPercent: 40, installing: false } });
  await UserSettingsService.saveEnabledApps(['WallpaperAppScreen']);
  await browser.readStates();
  await vi.waitFor(() => expect(browser.states.getState().WallpaperAppScreen?.downloadedPercent).toBe(100));
  expect(browser.states.getState().MiroStatScreen).toBeUndefined();
});
