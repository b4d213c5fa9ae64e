import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { openScheduled } from '../notifications/alarms.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { translateError } from '../utils/alerts.ts';

const APP_LINK = 'veyra://app/';

/** The part of React Navigation's `navigation` that is used here. */
export interface LinkNavigation {
  navigate(...target: never[]): void;
}

/** Opens links in replies, tool results and reports. */
export class LinkService {
  /** Links to mini-apps need `navigation`, which the assistant doesn't have. */
  static async openLink(url: string, navigation?: LinkNavigation | null): Promise<void> {
    console.log('LinkService: openLink called with URL:', url);
    if (url.startsWith(APP_LINK) && navigation) {
      await openApp(url.slice(APP_LINK.length), navigation as { navigate(route: string, params: object): void });
    } else if (!(await openScheduled(url))) {
      await openOutside(url);
    }
  }
}

/** Opens a mini-app, or its page in the list of mini-apps if it is not installed. */
async function openApp(screen: string, navigation: { navigate(route: string, params: object): void }): Promise<void> {
  const app = VEYRA_APPS.find((known) => known.screen === screen);
  const enabled = await UserSettingsService.getEnabledApps();
  if (app && enabled.includes(app.screen)) navigation.navigate(app.screen, {});
  else navigation.navigate('BrowseAppsScreen', { showApp: app?.screen });
}

async function openOutside(url: string): Promise<void> {
  try {
    await phone.links.open(url);
  } catch (cause) {
    console.log('Failed to open URL:', url, cause);
    throw new Error(t('Could not open link: {{url}}; {{error}}', { url, error: translateError(cause) }));
  }
}
