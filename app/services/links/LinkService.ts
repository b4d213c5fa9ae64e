import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

const APP_LINK = 'veyra://app/';
const CALENDAR_LINK = 'veyra://calendar/';

/** Whatever can open a route: React Navigation's `navigation`. */
export interface LinkNavigation {
  navigate(...target: never[]): void;
}

/** Links in replies, tool results and reports. */
export class LinkService {
  /** Without navigation, as in the assistant, a link to a mini-app can't be followed. */
  static async openLink(url: string, navigation?: LinkNavigation | null): Promise<void> {
    console.log('LinkService: openLink called with URL:', url);
    if (url.startsWith(APP_LINK) && navigation) {
      await openApp(url.slice(APP_LINK.length), navigation as { navigate(route: string, params: object): void });
    } else if (url.startsWith(CALENDAR_LINK)) {
      await phone.calendar.open(url.slice(CALENDAR_LINK.length));
    } else {
      await openOutside(url);
    }
  }
}

/** Its screen, or where it can be installed. */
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
    throw new Error(`Could not open link: ${url}; ${cause instanceof Error ? cause.message : cause}`);
  }
}
