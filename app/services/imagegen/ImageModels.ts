/*
 * Holds the list of image models and carries each one through download, import and deletion.
 * Loading reads the list and then reconnects downloads that are already known. New downloads take
 * the same route, but also pass a function that starts them. Progress comes back as events that
 * are turned into a status text or a final state on the model with that id. Every such change
 * replaces the entry in the shared state, so screens can follow it.
 */
import { createStore } from 'zustand/vanilla';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { SD_MODELS, type SDModel } from '../../models/SDModels.ts';
import type { DownloadProgress } from '../downloads/DownloadProgress.ts';
import { DLMGR_PREFIX_SD } from '../downloads/downloadIds.ts';
import { linkDownload } from '../downloads/downloadLinks.ts';
import { archiveFiles } from '../downloads/downloadSources.ts';
import { listDownloads, startDownload } from '../downloads/downloadTasks.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { formatBytes } from '../utils/numbers.ts';
import { modelFolder } from './imageModelFolder.ts';
import { importModelArchive } from './importModelArchive.ts';
import { installModel } from './installModel.ts';
import { listImageModels } from './listImageModels.ts';
import { adaptToPlatform, archiveOfModel } from './modelSources.ts';
import { removeSavedModel } from './removeSavedModel.ts';

/** Error message for a model that has no files for computers. */
export const ONLY_FOR_PHONES =
  'This model is made for phones. On a computer "SD1.5 Base" runs, and any Stable Diffusion 1.5 model that you import as a zip of ONNX files.';

interface ImageModelsState {
  models: readonly SDModel[];
  /** Status of the running import. */
  importing: string | null;
}

/** The list of image models. Downloads, imports and deletes their files. */
export class ImageModels {
  /**
   * Until the list has been loaded, the built-in models are shown as not downloaded.
   */
  readonly state = createStore<ImageModelsState>(() => ({
    models: SD_MODELS.map((model) => ({ ...adaptToPlatform(model), downloaded: false })),
    importing: null,
  }));

  /** Also shows running downloads, and installs finished ones. */
  async load(): Promise<void> {
    // The list must be in place before downloads are linked, because progress is written to models
    // that are already in it.
    this.state.setState({ models: await listImageModels() });
    for (const task of await listDownloads()) {
      // A task's id is the prefix followed by the model's id. Tasks without the prefix belong to
      // other features.
      if (!task.id.startsWith(DLMGR_PREFIX_SD)) continue;
      // Not awaited, so one download can't hold up the linking of the next. The catch keeps a
      // failure from becoming an unhandled rejection.
      void this.linkModelDownloadCallbacks(task.id.slice(DLMGR_PREFIX_SD.length)).catch(tellError);
    }
  }

  /** Starts or resumes a download. */
  async downloadModel({ id, downloadUrl, isForPhones }: SDModel): Promise<void> {
    // Models that the user imported have no download address.
    if (!downloadUrl) return;
    if (isForPhones) return tell('Error', ONLY_FOR_PHONES);
    const task = DLMGR_PREFIX_SD + id;
    // The start is passed as a function, so that the handlers are handed over together with it and
    // not after the download has begun.
    await this.linkModelDownloadCallbacks(id, () => startDownload(task, archiveFiles(archiveOfModel(id)))).catch(
      (error) => tellError(error),
    );
  }

  /** Shows the progress of a download, and installs the model when it has finished. */
  linkModelDownloadCallbacks(modelId: string, start?: () => Promise<void>): Promise<void> {
    const handlers = {
      title: t('Stable Diffusion Model'),
      // The handler returns nothing, while the report may still have to look at the file system.
      report: (progress: DownloadProgress, task?: DownloadTask) => void this.report(modelId, progress, task),
      complete: () => installModel(modelId),
      tellCompletionError: (message: string) => tell('Error', message),
      tellDownloadError: (message: string) => tell('Error', 'Error downloading model: {{message}}', { message }),
    };
    return linkDownload(DLMGR_PREFIX_SD + modelId, handlers, start);
  }

  /** Installs a model from an archive that the user already has. */
  async importExternalZip({ id }: SDModel): Promise<void> {
    const { files } = await phone.documents.pick({ types: ['.zip'], copy: false });
    const [file] = files;
    if (!file) return;
    // The name is checked again after the picker's own filter. Capitals such as "A.ZIP" are
    // accepted.
    if (!/\.zip$/i.test(file.name)) {
      return tell('Invalid File', 'Selected file must be a zip: {{file}}', { file: file.uri });
    }
    const showStatus = (importing: string | null) => this.state.setState({ importing });
    showStatus(t('Extracting model data...'));
    try {
      // The archive is installed under the id of the model in the list, whatever the file is
      // called.
      const { runsHere } = await importModelArchive(file, id, (percent) =>
        showStatus(`${t('Extracting progress: ')}${percent}%`),
      );
      // Also removes a status text left over from a download.
      this.change(id, { downloaded: true, modelStatus: undefined });
      if (!runsHere) tell('Warning', ONLY_FOR_PHONES);
    } catch (error) {
      tell('Error', 'Error extracting model: {{error}}', { error });
    } finally {
      showStatus(null);
    }
  }

  /** Deletes the files. A model that the user has imported also disappears from the list. */
  async deleteModel({ id, downloadUrl }: SDModel): Promise<void> {
    const question = 'Are you sure you want to delete this model?';
    if (!(await isConfirmed('Delete Model', question, { text: 'Delete', style: 'destructive' }))) return;
    try {
      // The files go first. If that fails, the entry stays in the list and the user can try again.
      await phone.files.delete(modelFolder(id));
      // A model with a download address can be fetched again, so it stays in the list as not
      // downloaded.
      if (downloadUrl) this.change(id, { downloaded: false });
      else {
        // Removed from the saved models before it leaves the screen, otherwise the next loading
        // would bring it back.
        await removeSavedModel(id);
        this.state.setState(({ models }) => ({ models: models.filter((model) => model.id !== id) }));
      }
      tell('Success', 'Model deleted');
    } catch (error) {
      tellError(error);
    }
  }

  /**
   * The order of the cases matters: installing comes before the byte count, so a task that is
   * still present can't hide the installation.
   */
  private async report(id: string, progress: DownloadProgress, task?: DownloadTask): Promise<void> {
    if (progress.installing) return this.change(id, { modelStatus: t('Extracting model data...') });
    if (task) {
      const [done, total] = [formatBytes(task.bytesDownloaded), formatBytes(task.bytesTotal)];
      return this.change(id, { modelStatus: `${t('Downloading model: ')}${done} / ${total}` });
    }
    // Neither installing nor a task means that the download has ended in some way. The model's
    // folder then decides whether it counts as downloaded.
    this.change(id, { modelStatus: undefined, downloaded: await phone.files.exists(modelFolder(id)) });
  }

  private change(id: string, changes: Partial<SDModel>): void {
    // The function form works on the latest list, so simultaneous downloads don't overwrite each
    // other's changes. An id that isn't in the list changes nothing.
    this.state.setState(({ models }) => ({
      models: models.map((model) => (model.id === id ? { ...model, ...changes } : model)),
    }));
  }
}
