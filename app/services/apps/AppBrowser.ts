/*
 * Keeps the install state of each mini-app in a store keyed by screen name, and runs installations
 * that update it. A new instance starts with only the mini-apps that lack a service marked as
 * blocked; readStates then merges in the saved settings, download progress and data availability.
 * enableApp checks dependencies, conflicts and consent in that order before it downloads anything.
 * Each instance has its own store, so changes made through another one appear only after
 * readStates runs again.
 */
import { createStore } from 'zustand/vanilla';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition, MiniAppTag } from '../../models/apps/MiniAppDefinition.ts';
import { findApp, VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { DownloadManagerService, type OnDownloadProgress } from '../downloads/DownloadManagerService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ask, isConfirmed, tell } from '../utils/alerts.ts';
import { capitalise } from '../utils/text.ts';
import { findUnavailableApps, lacksService } from './findUnavailableApps.ts';

/** The state of a mini-app that is installed, being installed, or not available. */
export interface MiniAppInstallState {
  /** 0 to 100; NaN until the size is known. */
  downloadedPercent: number;
  installing: boolean;
  /** Why it can't be installed. */
  blockedReason?: "Its data isn't available yet." | "Its service isn't set up.";
}

/** By screen name. A mini-app without an entry can be installed. */
export type InstallStates = Readonly<Record<string, MiniAppInstallState | undefined>>;

/**
 * The order here is the order of the sections. A mini-app with two of these tags is listed in both
 * sections.
 */
const SECTIONS: readonly MiniAppTag[] = ['engine', 'entertainment', 'tools', 'TTS', 'experimental'];
const FEATURED = [
  'PersonalityHubScreen',
  'CreateCharacterScreen',
  'StableDiffusionAppScreen',
  'InferenceSettingsScreen',
  'LongTermMemoryScreen',
];

/**
 * Screens that findApp doesn't know are dropped, since flatMap flattens the empty array to
 * nothing.
 */
export const FEATURED_APPS = FEATURED.flatMap((screen) => findApp(screen) ?? []).filter((app) => !lacksService(app));

/** Titles are the capitalised tags. */
export const APP_SECTIONS = SECTIONS.map((tag) => ({
  title: capitalise(tag),
  apps: VEYRA_APPS.filter(
    ({ tags, platform_specific }) => tags.includes(tag) && (platform_specific ?? 'android') === 'android',
  ),
}));

const INSTALLED: MiniAppInstallState = { downloadedPercent: 100, installing: false };
const blocked = (blockedReason: MiniAppInstallState['blockedReason']): MiniAppInstallState => ({
  downloadedPercent: 0,
  installing: false,
  blockedReason,
});

/** Lists all mini-apps, and installs them. */
export class AppBrowser {
  readonly states = createStore<InstallStates>(() =>
    Object.fromEntries(
      VEYRA_APPS.filter(lacksService).map(({ screen }) => [screen, blocked("Its service isn't set up.")]),
    ),
  );

  /**
   * setState merges, so other entries stay. Passing undefined keeps the key but reads the same as
   * no entry: the mini-app can be installed.
   */
  private set(screen: string, state: MiniAppInstallState | undefined): void {
    this.states.setState({ [screen]: state });
  }

  /**
   * An arrow property, so it keeps its `this` when handed over as a callback. A failure clears the
   * entry, which makes the mini-app installable again.
   */
  private readonly onDownloadProgress: OnDownloadProgress = ({ screen }, progress) => {
    const { downloadedPercentage: downloadedPercent, installing, failed } = progress;
    this.set(screen, failed ? undefined : { downloadedPercent, installing });
  };

  /** Loads all states. Called whenever the screen is shown, because other screens can change them. */
  async readStates(): Promise<void> {
    try {
      const enabled = await UserSettingsService.getEnabledApps();
      const known = this.states.getState();
      for (const { screen } of VEYRA_APPS) {
        // The saved setting wins over whatever the store holds, even a blocked entry. Otherwise
        // leftover progress is cleared, say 40 percent from an earlier download, but a blocked
        // reason is kept.
        if (enabled.includes(screen)) this.set(screen, INSTALLED);
        else if (!known[screen]?.blockedReason) this.set(screen, undefined);
      }
      // Not awaited, because the server may be slow.
      void findUnavailableApps(VEYRA_APPS).then((screens) => screens.forEach(this.markUnavailable));
      // Runs after the loop, so the progress it reports isn't wiped by the clearing above.
      await DownloadManagerService.processDownloadedApps(this.onDownloadProgress, () => {});
    } catch (error) {
      tell('Error', 'An error occurred: {{error}}', { error });
    }
  }

  /**
   * The answer can arrive late, so the state is checked at that moment: a mini-app that has
   * meanwhile been installed, started downloading or been blocked keeps its entry.
   */
  private readonly markUnavailable = (screen: string): void => {
    if (this.states.getState()[screen]) return;
    this.set(screen, blocked("Its data isn't available yet."));
  };

  /**
   * Only the percentage counts. No entry gives 0, and NaN >= 100 is false, so a download of
   * unknown size isn't taken as installed.
   */
  private isInstalled = (screen: string) => (this.states.getState()[screen]?.downloadedPercent ?? 0) >= 100;

  /** Installs a mini-app. If it needs another one first, that one is returned. */
  async enableApp(app: MiniAppDefinition): Promise<MiniAppDefinition | undefined> {
    // Dependencies that findApp doesn't know are left out and don't stop the installation.
    const missing = app.dependencies
      ?.filter((screen) => !this.isInstalled(screen))
      .flatMap((screen) => findApp(screen) ?? []);
    // Only the first missing one is reported. With dependencies A, B and C and only A installed, B
    // is returned; C comes up on a later call, once B is installed.
    if (missing?.[0]) {
      const pieces = { app: t(missing[0].name) };
      await ask('Dependency not met', 'This app requires {{app}} to be installed.', undefined, { pieces });
      return missing[0];
    }
    // The conflict check comes first, so nobody is asked to confirm an installation that can't go
    // ahead. The result is undefined even after a conflict, a refusal or a failed download, so it
    // doesn't prove that the mini-app was installed.
    if (!this.hasConflict(app) && (await this.isConfirmedIfExperimental(app))) await this.install(app);
    return undefined;
  }

  private async install(app: MiniAppDefinition): Promise<void> {
    // Set before the download begins, so the store shows the installation before any progress is
    // reported.
    this.set(app.screen, { downloadedPercent: 0, installing: true });
    try {
      // Success isn't recorded here: reaching 100 depends on the progress callback or on the next
      // readStates.
      await DownloadManagerService.downloadApp(app, this.onDownloadProgress, () => {});
    } catch (error) {
      this.set(app.screen, undefined);
      tell('Error installing mini-app', '{{name}}: {{error}}', { name: t(app.name), error });
    }
  }

  /** Whether an incompatible mini-app is installed. If so, the user is told. */
  private hasConflict({ incompatible_with = [] }: MiniAppDefinition): boolean {
    // If several incompatible mini-apps are installed, only the first is named.
    const conflict = incompatible_with.filter(this.isInstalled).flatMap((screen) => findApp(screen) ?? [])[0];
    if (conflict) {
      const text = 'This app is incompatible with {{app}}. Please uninstall {{app}} first.';
      tell('Incompatible App', text, { app: t(conflict.name) });
    }
    return conflict !== undefined;
  }

  private async isConfirmedIfExperimental({ tags }: MiniAppDefinition): Promise<boolean> {
    if (!tags.includes('experimental')) return true;
    return isConfirmed(
      'Experimental App',
      'This app is marked as experimental. It may be unstable or buggy. Additionally, it may cause other features in Veyra to become unstable. Are you sure you want to continue?',
      { text: 'Continue' },
    );
  }
}
