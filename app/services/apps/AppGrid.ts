import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, TEMPORARY } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition, MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { findApp, VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { DownloadManagerService, type OnDownloadProgress } from '../downloads/DownloadManagerService.ts';
import { DLMGR_PREFIX_APPS } from '../downloads/downloadIds.ts';
import { cancelDownload } from '../downloads/downloadLinks.ts';
import { discardArchive } from '../downloads/downloadSources.ts';
import { fetchArchive } from '../downloads/fetchArchive.ts';
import { unpackArchive } from '../downloads/unpackArchive.ts';
import { UserService } from '../settings/UserService.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { formatBytes } from '../utils/numbers.ts';
import type { MiniAppInstallState } from './AppBrowser.ts';

const ORDER_KEY = 'app-order-settings';
const WAKE_LOCK = 'mini-app update';

/** A mini-app on the home grid. */
export interface MiniAppTile extends MiniAppDefinition, MiniAppInstallState {
  /** Position in the stored order; 0 by default. */
  priority: number;
  /** The download was interrupted. The user can resume it. */
  paused?: boolean;
}

interface AppOrderEntry {
  screen: MiniAppName;
  priority: number;
}

interface AppGridState {
  /** The tiles are loaded. */
  isListed: boolean;
  tiles: readonly MiniAppTile[];
  /** Screen names of mini-apps with outdated data. */
  needsUpdate: readonly string[];
  /** Status of the running update. */
  updating: string | undefined;
  /** The update is being downloaded, and can be cancelled. */
  isDownloading: boolean;
}

/** False if the percentage is NaN. */
export const isReady = ({ downloadedPercent, installing }: MiniAppInstallState) =>
  downloadedPercent >= 100 && !installing;

/** The installed mini-apps in the user's order, and those that are being installed. */
export class AppGrid {
  readonly state = createStore<AppGridState>(() => ({
    isListed: false,
    tiles: [],
    needsUpdate: [],
    updating: undefined,
    isDownloading: false,
  }));
  private newestBuild = 0;
  private update: AbortController | undefined;

  /** Called whenever the grid is shown. */
  show(): void {
    this.build().catch((error) => console.error('The mini-apps could not be listed:', error));
    DownloadManagerService.processDownloadedApps(this.onDownloadProgress, () => {}).catch((error) =>
      tell('Error', 'An error occurred while processing downloaded apps: {{error}}', { error }),
    );
  }

  private async build(): Promise<void> {
    this.newestBuild += 1;
    const build = this.newestBuild;
    // Downloads are read first. Otherwise a mini-app that is installed meanwhile would be missing in both lists.
    const downloads = await DownloadManagerService.getDownloadingAppTasks();
    const [enabled, priorities] = await Promise.all([UserSettingsService.getEnabledApps(), readPriorities()]);
    const isBeingInstalled = ({ screen }: MiniAppTile) =>
      !enabled.includes(screen) && downloads.some(({ app }) => app.screen === screen);
    const tiles = VEYRA_APPS.filter(({ screen }) => enabled.includes(screen))
      .map((app) => ({ ...app, priority: priorities.get(app.screen) ?? 0, downloadedPercent: 100, installing: false }))
      .sort((a, b) => a.priority - b.priority);
    const outdated = await Promise.all(tiles.map((tile) => tile.needsUpdate?.()));
    if (build !== this.newestBuild) return;
    this.state.setState(({ tiles: before }) => ({
      isListed: true,
      tiles: [...tiles, ...before.filter(isBeingInstalled)],
      needsUpdate: tiles.filter((_, index) => outdated[index]).map(({ screen }) => screen),
    }));
  }

  private readonly onDownloadProgress: OnDownloadProgress = (app, progress) => {
    const { downloadedPercentage: downloadedPercent, installing, failed = false } = progress;
    const isGone = failed && !(downloadedPercent > 0 && downloadedPercent < 100);
    this.state.setState(({ tiles }) => {
      const known = tiles.find(({ screen }) => screen === app.screen);
      if (isGone) return { tiles: tiles.filter((tile) => tile !== known) };
      const tile = { ...app, priority: known?.priority ?? 0, downloadedPercent, installing, paused: failed };
      return { tiles: known ? tiles.map((other) => (other === known ? tile : other)) : [...tiles, tile] };
    });
  };

  /** Resumes an interrupted download. */
  async resume(tile: MiniAppTile): Promise<void> {
    try {
      await DownloadManagerService.downloadApp(tile, this.onDownloadProgress, () => {});
    } catch (error) {
      tell('Error installing mini-app', '{{name}}: {{error}}', { name: t(tile.name), error });
    }
  }

  /** Stores the tiles in their new order. */
  arrange(tiles: readonly MiniAppTile[]): void {
    const ordered = tiles.map((tile, priority) => ({ ...tile, priority }));
    this.state.setState({ tiles: ordered });
    const order: AppOrderEntry[] = ordered.map(({ screen, priority }) => ({ screen, priority }));
    phone.store
      .set(ORDER_KEY, JSON.stringify(order))
      .catch((error) => console.error('The order of the mini-apps could not be saved:', error));
  }

  /** Whether the mini-app can be opened. If another one is missing, the user is told. */
  canOpen(tile: MiniAppTile): boolean {
    const { tiles, needsUpdate } = this.state.getState();
    if (!isReady(tile) || needsUpdate.includes(tile.screen)) return false;
    const missing = tile.dependencies?.find((needed) => !tiles.some(({ screen }) => screen === needed));
    if (!missing) return true;
    const app = t(findApp(missing)?.name ?? '');
    tell('Dependency not met', 'This app requires {{app}} to be installed.', { app });
    return false;
  }

  /** Uninstalls a mini-app. Asks first if it has data. */
  async disableApp(screen: MiniAppName): Promise<void> {
    const app = findApp(screen);
    if (app && hasOwnData(app) && !(await this.isUninstallConfirmed(app))) return;
    try {
      // Otherwise it would be installed when its download has ended.
      await cancelDownload(DLMGR_PREFIX_APPS + screen);
      await UserService.disableApp(screen);
      await UserSettingsService.changeEnabledApps((apps) => apps.filter((enabled) => enabled !== screen));
      this.state.setState(({ tiles }) => ({ tiles: tiles.filter((tile) => tile.screen !== screen) }));
    } catch (error) {
      tell('Error uninstalling mini-app', messageOf(error));
    }
  }

  /** The question also names the mini-apps that need this one. */
  private isUninstallConfirmed({ name, screen }: MiniAppDefinition): Promise<boolean> {
    const { tiles } = this.state.getState();
    const needing = tiles.filter(({ dependencies }) => dependencies?.includes(screen)).map((tile) => t(tile.name));
    const pieces = { app: t(name), apps: needing.join(', ') };
    const loss =
      screen === 'VeyraCloudScreen'
        ? t('You will be signed out.')
        : t('Everything that {{app}} has stored will be deleted.', pieces);
    const rest = t("Without it you can't open {{apps}}, nor what is stored there.", pieces);
    const question = needing.length ? `${loss}\n\n${rest}` : loss;
    return isConfirmed('Uninstall {{app}}?', question, { text: 'Uninstall', style: 'destructive' }, pieces);
  }

  /** Downloads new data for a mini-app. */
  async updateApp({
    screen,
    app_data_dirname,
    additional_download_filename: name,
    onInstall,
  }: MiniAppTile): Promise<void> {
    if (!name || this.state.getState().updating !== undefined) return;
    const showStatus = (updating: string | undefined) => this.state.setState({ updating });
    const update = new AbortController();
    this.update = update;
    showStatus(t('Updating app...'));
    try {
      await phone.awake.hold(WAKE_LOCK);
      const onProgress = (done: number, total: number) =>
        showStatus(t('Updating app: {{done}} / {{total}}...', { done: formatBytes(done), total: formatBytes(total) }));
      this.state.setState({ isDownloading: true });
      await fetchArchive(name, onProgress, update.signal).finally(() => this.state.setState({ isDownloading: false }));
      showStatus(t('Extracting app data...'));
      await unpackArchive(name, `${APP_DATA_PATH}/${app_data_dirname}`, TEMPORARY);
      await onInstall?.();
      await discardArchive(name, TEMPORARY).catch((error) => console.warn('Files of an update are left over:', error));
      this.state.setState(({ needsUpdate }) => ({ needsUpdate: needsUpdate.filter((other) => other !== screen) }));
    } catch (error) {
      if (!update.signal.aborted) tellError(error);
    } finally {
      showStatus(undefined);
      await phone.awake.release(WAKE_LOCK);
    }
  }

  /** Works only during the download. */
  cancelUpdate(): void {
    this.update?.abort();
  }
}

async function readPriorities(): Promise<Map<string, number>> {
  try {
    const order = JSON.parse((await phone.store.get(ORDER_KEY)) ?? '[]') as AppOrderEntry[];
    return new Map(order.map(({ screen, priority }) => [screen, priority]));
  } catch (error) {
    console.error('The order of the mini-apps could not be read:', error);
    return new Map();
  }
}

const hasOwnData = ({ app_data_dirname, onUninstall }: MiniAppDefinition) => Boolean(app_data_dirname ?? onUninstall);
