import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import type { MiniAppDefinition, MiniAppTag } from '../../models/apps/MiniAppDefinition.ts';
import { findApp, VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { DownloadManagerService, type OnDownloadProgress } from '../downloads/DownloadManagerService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { isConfirmed, tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { capitalise } from '../utils/text.ts';
import { findUnavailableApps, lacksService } from './findUnavailableApps.ts';

/** What a screen knows of a mini-app that is installed, on its way, or out of reach. */
export interface MiniAppInstallState {
  /** 0 to 100; not a number until the size is known. */
  downloadedPercent: number;
  installing: boolean;
  /** Why it can't be added. */
  hindrance?: "Its data isn't available yet." | "Its service isn't set up.";
}

/** By screen. A mini-app without an entry can be added. */
export type InstallStates = Readonly<Record<string, MiniAppInstallState | undefined>>;

const SECTIONS: readonly MiniAppTag[] = ['engine', 'entertainment', 'tools', 'TTS', 'experimental'];
const FEATURED = [
  'PersonalityHubScreen',
  'CreateCharacterScreen',
  'StableDiffusionAppScreen',
  'InferenceSettingsScreen',
  'LongTermMemoryScreen',
];

export const FEATURED_APPS = FEATURED.flatMap((screen) => findApp(screen) ?? []).filter((app) => !lacksService(app));

/** The titles are the tags with a capital. */
export const APP_SECTIONS = SECTIONS.map((tag) => ({
  title: capitalise(tag),
  apps: VEYRA_APPS.filter(
    ({ tags, platform_specific }) => tags.includes(tag) && (platform_specific ?? 'android') === 'android',
  ),
}));

const INSTALLED: MiniAppInstallState = { downloadedPercent: 100, installing: false };
const hindered = (hindrance: MiniAppInstallState['hindrance']): MiniAppInstallState => ({
  downloadedPercent: 0,
  installing: false,
  hindrance,
});

/** Finds and adds mini-apps. `t` translates. */
export class AppBrowser {
  readonly states = createStore<InstallStates>(() =>
    Object.fromEntries(
      VEYRA_APPS.filter(lacksService).map(({ screen }) => [screen, hindered("Its service isn't set up.")]),
    ),
  );

  constructor(private readonly t: (text: string) => string) {}

  private set(screen: string, state: MiniAppInstallState | undefined): void {
    this.states.setState({ [screen]: state });
  }

  private readonly onDownloadProgress: OnDownloadProgress = ({ screen }, progress) => {
    const { downloadedPercentage: downloadedPercent, installing, failed } = progress;
    this.set(screen, failed ? undefined : { downloadedPercent, installing });
  };

  /** What is installed, and what is on its way: each time the screen shows, as another one may have changed it. */
  async readStates(): Promise<void> {
    try {
      const enabled = await UserSettingsService.getEnabledApps();
      const known = this.states.getState();
      for (const { screen } of VEYRA_APPS) {
        if (enabled.includes(screen)) this.set(screen, INSTALLED);
        else if (!known[screen]?.hindrance) this.set(screen, undefined);
      }
      // A store far away may take its time.
      void findUnavailableApps(VEYRA_APPS).then((screens) => screens.forEach(this.markUnavailable));
      await DownloadManagerService.processDownloadedApps(this.onDownloadProgress, () => {});
    } catch (error) {
      tell('Error', `An error occurred: ${messageOf(error)}`);
    }
  }

  private readonly markUnavailable = (screen: string): void => {
    if (this.states.getState()[screen]) return;
    this.set(screen, hindered("Its data isn't available yet."));
  };

  private has = (screen: string) => (this.states.getState()[screen]?.downloadedPercent ?? 0) >= 100;

  /** Gives the mini-app that has to be added first. */
  async enableApp(app: MiniAppDefinition): Promise<MiniAppDefinition | undefined> {
    const { t } = this;
    const missing = app.dependencies?.filter((screen) => !this.has(screen)).flatMap((screen) => findApp(screen) ?? []);
    if (missing?.[0]) {
      const text = t('This app requires the following app to be installed: ') + t(missing[0].name);
      await phone.alerts.show(t('Dependency not met'), text);
      return missing[0];
    }
    if (!this.isHindered(app) && (await this.isWanted(app))) await this.install(app);
    return undefined;
  }

  private async install(app: MiniAppDefinition): Promise<void> {
    this.set(app.screen, { downloadedPercent: 0, installing: true });
    try {
      await DownloadManagerService.downloadApp(app, this.onDownloadProgress, () => {});
    } catch (error) {
      this.set(app.screen, undefined);
      tell(this.t('Error installing mini-app'), `${this.t(app.name)}: ${messageOf(error)}`);
    }
  }

  /** Another one is in the way, and the user has been told. */
  private isHindered({ incompatible_with = [] }: MiniAppDefinition): boolean {
    const { t } = this;
    const rival = incompatible_with.filter(this.has).flatMap((screen) => findApp(screen) ?? [])[0];
    if (rival) {
      const text = t('This app is incompatible with {{app}}. Please uninstall {{app}} first.');
      tell(t('Incompatible App'), text.replaceAll('{{app}}', t(rival.name)));
    }
    return rival !== undefined;
  }

  private async isWanted({ tags }: MiniAppDefinition): Promise<boolean> {
    if (!tags.includes('experimental')) return true;
    const { t } = this;
    return isConfirmed(
      t('Experimental App'),
      t(
        'This app is marked as experimental. It may be unstable or buggy. Additionally, it may cause other features in Veyra to become unstable. Are you sure you want to continue?',
      ),
      { text: t('Continue') },
      t('Cancel'),
    );
  }
}
