import { DownloadManagerService } from '../downloads/DownloadManagerService.ts';
import { type DownloadProgress, isComplete } from '../downloads/DownloadProgress.ts';
import { checkFile, modelFile } from '../downloads/downloadSources.ts';
import { findDownload, startDownload } from '../downloads/downloadTasks.ts';
import { isSameFile } from '../engines/modelFiles.ts';
import { HIGH_RAM_USE_CASE_MODELS, USE_CASES } from './USE_CASES.ts';

/** The download link of the first run's model that is stored under this path. */
export function findDownloadLink(path: string): string | undefined {
  const models = [...USE_CASES.map(({ model }) => model), ...Object.values(HIGH_RAM_USE_CASE_MODELS)];
  const links = models.map(({ modelDownloadLink }) => modelDownloadLink).filter(Boolean);
  return links.find((link) => isSameFile(modelFile(link).destination, path));
}

export const isDownloading = async (link: string) => (await findDownload(link))?.state === 'DOWNLOADING';

/** Resolves once the model is installed. When it rejects, the user has already been told why. */
export function waitForModel(link: string, onProgress: (fraction: number) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const onChange = (_link: string, progress: DownloadProgress) => {
      if (isComplete(progress)) resolve();
      else if (progress.failed) reject(new Error('The download has stopped.'));
      else onProgress((progress.downloadedPercentage || 0) / 100);
    };
    const start = () => startDownload(link, [modelFile(link)]);
    const check = () => checkFile(modelFile(link));
    DownloadManagerService.linkDownloadCallbacks(link, { id: link, start }, onChange, check).catch(reject);
  });
}
