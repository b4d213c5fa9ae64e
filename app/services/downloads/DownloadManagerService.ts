import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, DOCUMENTS } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import { findApp, STABLEDIFFUSION_APP } from '../../models/apps/VEYRA_APPS.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import type { DownloadProgress } from './DownloadProgress.ts';
import { appOfTask, DLMGR_PREFIX_APPS, DLMGR_PREFIX_SD } from './downloadIds.ts';
import { linkDownload } from './downloadLinks.ts';
import { archiveExists, archiveFiles, discardArchive } from './downloadSources.ts';
import { findDownload, listDownloads, releaseDownload, startDownload } from './downloadTasks.ts';
import { unpackArchive } from './unpackArchive.ts';

export type OnDownloadProgress<Key = MiniAppDefinition> = (key: Key, progress: DownloadProgress) => void;
export type OnInstalled = (app: MiniAppDefinition) => void | Promise<void>;

const DOWNLOAD_MANAGER = findApp('DownloadManagerAppScreen') as MiniAppDefinition;

/** Downloads and installs mini-apps. The state of the downloads is stored only in the device's list of tasks. */
export class DownloadManagerService {
  /**
   * Reports the progress of a task, and calls `onComplete` for the finished download. New callbacks replace earlier
   * ones. If `onComplete` is running already, this waits for it. Pass `start` to start the task.
   */
  static linkDownloadCallbacks<Key>(
    key: Key,
    { id, start }: { id: string; start?: () => Promise<void> },
    onDownloadProgress: OnDownloadProgress<Key>,
    onComplete: (key: Key) => Promise<unknown>,
  ): Promise<void> {
    const handlers = {
      title: DownloadManagerService.getTitleFromTaskId(id),
      report: (progress: DownloadProgress) => onDownloadProgress(key, progress),
      complete: () => onComplete(key),
      tellCompletionError: (message: string) => tell('Error completing download', message),
    };
    return linkDownload(id, handlers, start);
  }

  static async installApp(
    app: MiniAppDefinition,
    onDownloadProgress: OnDownloadProgress,
    onInstalled: OnInstalled,
  ): Promise<void> {
    onDownloadProgress(app, { downloadedPercentage: 100, installing: true });
    const { additional_download_filename: name, app_data_dirname: folder } = app;
    const onProgress = (fraction: number) =>
      onDownloadProgress(app, { downloadedPercentage: 100 * fraction, installing: true });
    if (name) await unpackArchive(name, `${APP_DATA_PATH}/${folder}`, DOCUMENTS, onProgress);
    if (folder) await phone.files.makeFolder(`${APP_DATA_PATH}/${folder}`);
    await app.onInstall?.();
    await UserSettingsService.changeEnabledApps((apps) => [...new Set([...apps, app.screen])]);
    // Deleted last, because an interrupted installation needs the archive again.
    if (name) await discardArchive(name);
    onDownloadProgress(app, { downloadedPercentage: 100, installing: false });
    await onInstalled(app);
  }

  /** Follows running downloads of mini-apps, and installs finished ones. */
  static async processDownloadedApps(onDownloadProgress: OnDownloadProgress, onInstalled: OnInstalled): Promise<void> {
    for (const { app, task } of await DownloadManagerService.getDownloadingAppTasks()) {
      if (task.state !== 'DOWNLOADING' && (await isInstalled(app))) {
        await releaseDownload(task.id);
        onDownloadProgress(app, { downloadedPercentage: 100, installing: false });
        continue;
      }
      await linkDownload(task.id, {
        title: t(app.name),
        report: (progress) => onDownloadProgress(app, progress),
        complete: () => DownloadManagerService.installApp(app, onDownloadProgress, onInstalled),
        tellCompletionError: (message) =>
          tell('Error', 'An error occurred while installing {{name}}: {{message}}', { name: t(app.name), message }),
      });
    }
  }

  static async getDownloadingAppTasks(): Promise<{ app: MiniAppDefinition; task: DownloadTask }[]> {
    return (await listDownloads()).flatMap((task) => {
      const app = appOfTask(task.id);
      return app ? [{ app, task }] : [];
    });
  }

  /** Installs a mini-app, or resumes its download. */
  static async downloadApp(
    app: MiniAppDefinition,
    onDownloadProgress: OnDownloadProgress,
    onInstalled: OnInstalled,
  ): Promise<void> {
    const id = DLMGR_PREFIX_APPS + app.screen;
    const name = app.additional_download_filename;
    const files = name ? archiveFiles(name) : [];
    if (!files.length) return DownloadManagerService.installApp(app, onDownloadProgress, onInstalled);
    if (!(await findDownload(id))) onDownloadProgress(app, { downloadedPercentage: 0, installing: false });
    const task = { id, start: () => startDownload(id, files) };
    await DownloadManagerService.linkDownloadCallbacks(app, task, onDownloadProgress, () =>
      DownloadManagerService.installApp(app, onDownloadProgress, onInstalled),
    );
  }

  static getTitleFromTaskId(id: string): string {
    if (id.startsWith(DLMGR_PREFIX_APPS)) return t(appOfTask(id)?.name ?? 'Unknown App');
    if (id.startsWith(DLMGR_PREFIX_SD)) return t('Stable Diffusion Model');
    // The ids of other downloads are their addresses, or only the paths if no server for downloads is configured.
    return id.includes('/') ? getFilenameWithExtFromPath(id) : t('General Download');
  }

  /** Name of an asset. */
  static getIconFromTaskId(id: string): string {
    const app = id.startsWith(DLMGR_PREFIX_SD) ? STABLEDIFFUSION_APP : appOfTask(id);
    return (app ?? DOWNLOAD_MANAGER).icon;
  }
}

/** True if the device was restarted after the installation, before the download was removed from the list. */
async function isInstalled({ screen, additional_download_filename: archive }: MiniAppDefinition): Promise<boolean> {
  const isEnabled = (await UserSettingsService.getEnabledApps()).includes(screen);
  return isEnabled && !(archive && (await archiveExists(archive)));
}
