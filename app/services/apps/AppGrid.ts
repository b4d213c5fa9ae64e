import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, TEMPORARY } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition, MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { findApp, VEYRA_APPS } from '../../models/apps/VEYRA_APPS.ts';
import { DownloadManagerService, type OnDownloadProgress } from '../downloads/DownloadManagerService.ts';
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
const AWAKE = 'mini-app update';

/** A mini-app on the home grid. */
export interface MiniAppTile extends MiniAppDefinition, MiniAppInstallState {
  /** Its place in the stored order; 0 without one. */
  priority: number;
  /** The connection broke: it stands still until somebody goes on with it. */
  paused?: boolean;
}

interface AppOrderEntry {
  screen: MiniAppName;
  priority: number;
}

interface AppGridState {
  /** The tiles are known. */
  isListed: boolean;
  tiles: readonly MiniAppTile[];
  /** Screens whose data is outdated. */
  needsUpdate: readonly string[];
  /** What the running update does. */
  updating: string | undefined;
  /** The update's files are still on their way. */
  isFetching: boolean;
}

/** A percentage that isn't a number counts as on its way. */
export const isReady = ({ downloadedPercent, installing }: MiniAppInstallState) =>
  downloadedPercent >= 100 && !installing;

/** The user's own arrangement of the mini-apps, with those that are on their way. */
export class AppGrid {
  readonly state = createStore<AppGridState>(() => ({
    isListed: false,
    tiles: [],
    needsUpdate: [],
    updating: undefined,
    isFetching: false,
  }));
  private newestBuild = 0;
  private update: AbortController | undefined;

  /** Each time the grid comes into view. */
  show(): void {
    this.build().catch((error) => console.error('The mini-apps could not be listed:', error));
    DownloadManagerService.processDownloadedApps(this.onDownloadProgress, () => {}).catch((error) =>
      tell('Error', `An error occurred while processing downloaded apps: ${messageOf(error)}`),
    );
  }

  private async build(): Promise<void> {
    this.newestBuild += 1;
    const build = this.newestBuild;
    // In this order: whatever is installed meanwhile stands in one of the two lists.
    const downloads = await DownloadManagerService.getDownloadingAppTasks();
    const [enabled, priorities] = await Promise.all([UserSettingsService.getEnabledApps(), readPriorities()]);
    const isUnderWay = ({ screen }: MiniAppTile) =>
      !enabled.includes(screen) && downloads.some(({ app }) => app.screen === screen);
    const tiles = VEYRA_APPS.filter(({ screen }) => enabled.includes(screen))
      .map((app) => ({ ...app, priority: priorities.get(app.screen) ?? 0, downloadedPercent: 100, installing: false }))
      .sort((a, b) => a.priority - b.priority);
    const outdated = await Promise.all(tiles.map((tile) => tile.needsUpdate?.()));
    if (build !== this.newestBuild) return;
    this.state.setState(({ tiles: before }) => ({
      isListed: true,
      tiles: [...tiles, ...before.filter(isUnderWay)],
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

  /** Goes on with a download that stands still. */
  async resume(tile: MiniAppTile): Promise<void> {
    try {
      await DownloadManagerService.downloadApp(tile, this.onDownloadProgress, () => {});
    } catch (error) {
      tell('Error installing mini-app', `${tile.name}: ${messageOf(error)}`);
    }
  }

  /** The tiles in their new order, which lasts. */
  arrange(tiles: readonly MiniAppTile[]): void {
    const ordered = tiles.map((tile, priority) => ({ ...tile, priority }));
    this.state.setState({ tiles: ordered });
    const order: AppOrderEntry[] = ordered.map(({ screen, priority }) => ({ screen, priority }));
    phone.store
      .set(ORDER_KEY, JSON.stringify(order))
      .catch((error) => console.error('The order of the mini-apps could not be saved:', error));
  }

  /** Whether a press on the tile may open its screen. What it needs may still be on its way. */
  canOpen(tile: MiniAppTile): boolean {
    const { tiles, needsUpdate } = this.state.getState();
    if (!isReady(tile) || needsUpdate.includes(tile.screen)) return false;
    const missing = tile.dependencies?.find((needed) => !tiles.some(({ screen }) => screen === needed));
    if (!missing) return true;
    const name = findApp(missing)?.name ?? missing;
    tell('Dependency not met', `This app requires ${name} to be installed.`);
    return false;
  }

  /** Uninstalls a mini-app. One with data of its own only after a question. */
  async disableApp(screen: MiniAppName): Promise<void> {
    const app = findApp(screen);
    if (app && hasOwnData(app) && !(await isUninstallConfirmed(app))) return;
    try {
      await UserService.disableApp(screen);
      await UserSettingsService.changeEnabledApps((apps) => apps.filter((enabled) => enabled !== screen));
      this.state.setState(({ tiles }) => ({ tiles: tiles.filter((tile) => tile.screen !== screen) }));
    } catch (error) {
      tell('Error uninstalling mini-app', messageOf(error));
    }
  }

  /** Replaces a mini-app's outdated data. */
  async updateApp({
    screen,
    app_data_dirname,
    additional_download_filename: name,
    onInstall,
  }: MiniAppTile): Promise<void> {
    if (!name || this.state.getState().updating !== undefined) return;
    const say = (updating: string | undefined) => this.state.setState({ updating });
    const update = new AbortController();
    this.update = update;
    say(t('Updating app...'));
    try {
      await phone.awake.hold(AWAKE);
      const onProgress = (done: number, total: number) =>
        say(t('Updating app: {{done}} / {{total}}...', { done: formatBytes(done), total: formatBytes(total) }));
      this.state.setState({ isFetching: true });
      await fetchArchive(name, onProgress, update.signal).finally(() => this.state.setState({ isFetching: false }));
      say(t('Extracting app data...'));
      await unpackArchive(name, `${APP_DATA_PATH}/${app_data_dirname}`, TEMPORARY);
      await onInstall?.();
      await discardArchive(name, TEMPORARY).catch((error) => console.warn('Files of an update are left over:', error));
      this.state.setState(({ needsUpdate }) => ({ needsUpdate: needsUpdate.filter((other) => other !== screen) }));
    } catch (error) {
      if (!update.signal.aborted) tellError(error);
    } finally {
      say(undefined);
      await phone.awake.release(AWAKE);
    }
  }

  /** While its files are still on their way. */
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

function isUninstallConfirmed({ name }: MiniAppDefinition): Promise<boolean> {
  const loss = `Everything that ${name} has stored will be deleted.`;
  return isConfirmed(`Uninstall ${name}?`, loss, { text: 'Uninstall', style: 'destructive' });
}
