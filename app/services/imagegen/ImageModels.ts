import { createStore } from 'zustand/vanilla';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../models/SDModels.ts';
import type { DownloadProgress } from '../downloads/DownloadProgress.ts';
import { DLMGR_PREFIX_SD } from '../downloads/downloadIds.ts';
import { linkDownload } from '../downloads/downloadLinks.ts';
import { archiveFiles } from '../downloads/downloadSources.ts';
import { listDownloads, startDownload } from '../downloads/downloadTasks.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { formatBytes } from '../utils/numbers.ts';
import { forgetModel } from './forgetModel.ts';
import { listImageModels } from './listImageModels.ts';
import { modelFolder } from './modelFolder.ts';
import { archiveOfModel, asOfferedHere } from './modelSources.ts';
import { placeModel } from './placeModel.ts';
import { unpackPicked } from './unpackPicked.ts';

/** For a model that has no files for a computer. */
export const FOR_PHONES =
  'This model is made for phones. On a computer "SD1.5 Base" runs, and any Stable Diffusion 1.5 model that you import as a zip of ONNX files.';

interface ImageModelsState {
  models: readonly SDModel[];
  /** What a running import does. */
  importing: string | null;
}

/** The image models of a screen, and what can be done with their files. `t` translates. */
export class ImageModels {
  readonly state = createStore<ImageModelsState>(() => ({
    models: SD_MODELS.map((model) => ({ ...asOfferedHere(model), downloaded: false })),
    importing: null,
  }));

  constructor(private readonly t: (text: string) => string) {}

  /** Follows downloads that are under way, and takes in those that have finished meanwhile. */
  async load(): Promise<void> {
    this.state.setState({ models: await listImageModels() });
    for (const task of await listDownloads()) {
      if (!task.id.startsWith(DLMGR_PREFIX_SD)) continue;
      void this.linkModelDownloadCallbacks(task.id.slice(DLMGR_PREFIX_SD.length)).catch(tellError);
    }
  }

  /** Starts a download, or goes on with one that stands still. */
  async downloadModel({ id, downloadUrl, isForPhones }: SDModel): Promise<void> {
    if (!downloadUrl) return;
    if (isForPhones) return tell(this.t('Error'), this.t(FOR_PHONES));
    const task = DLMGR_PREFIX_SD + id;
    await this.linkModelDownloadCallbacks(id, () => startDownload(task, archiveFiles(archiveOfModel(id)))).catch(
      (error) => tellError(error, this.t),
    );
  }

  /** Shows how far a model's download is, and installs it at its end: once, whoever else waits for it. */
  linkModelDownloadCallbacks(modelId: string, start?: () => Promise<void>): Promise<void> {
    const handlers = {
      title: this.t('Stable Diffusion Model'),
      report: (progress: DownloadProgress, task?: DownloadTask) => void this.report(modelId, progress, task),
      complete: () => placeModel(modelId),
      tellFailure: (message: string) => tell(this.t('Error'), message),
      tellLoss: (message: string) => tell(this.t('Error'), `Error downloading model: ${message}`),
    };
    return linkDownload(DLMGR_PREFIX_SD + modelId, handlers, start);
  }

  /** The user has the model's files already. */
  async importExternalZip({ id }: SDModel): Promise<void> {
    const { files } = await phone.documents.pick({ types: ['.zip'], copy: false });
    const [file] = files;
    if (!file) return;
    if (!/\.zip$/i.test(file.name)) {
      return tell(this.t('Invalid File'), `${this.t('Selected file must be a zip: ')}${file.uri}`);
    }
    const say = (importing: string | null) => this.state.setState({ importing });
    say(this.t('Extracting model data...'));
    try {
      const { runsHere } = await unpackPicked(file, id, (percent) =>
        say(`${this.t('Extracting progress: ')}${percent}%`),
      );
      this.change(id, { downloaded: true, modelStatus: undefined });
      if (!runsHere) tell(this.t('Warning'), this.t(FOR_PHONES));
    } catch (error) {
      tell(this.t('Error'), `Error extracting model: ${messageOf(error)}`);
    } finally {
      say(null);
    }
  }

  /** Of a model that the user brought along nothing is left. */
  async deleteModel({ id, downloadUrl }: SDModel): Promise<void> {
    const { t } = this;
    const question = t('Are you sure you want to delete this model?');
    if (!(await isConfirmed(t('Delete Model'), question, { text: 'Delete', style: 'destructive' }))) return;
    try {
      await phone.files.delete(modelFolder(id));
      if (downloadUrl) this.change(id, { downloaded: false });
      else {
        await forgetModel(id);
        this.state.setState(({ models }) => ({ models: models.filter((model) => model.id !== id) }));
      }
      tell(t('Success'), 'Model deleted');
    } catch (error) {
      tellError(error, t);
    }
  }

  private async report(id: string, progress: DownloadProgress, task?: DownloadTask): Promise<void> {
    if (progress.installing) return this.change(id, { modelStatus: this.t('Extracting model data...') });
    if (task) {
      const [done, total] = [formatBytes(task.bytesDownloaded), formatBytes(task.bytesTotal)];
      return this.change(id, { modelStatus: `${this.t('Downloading model: ')}${done} / ${total}` });
    }
    this.change(id, { modelStatus: undefined, downloaded: await phone.files.exists(modelFolder(id)) });
  }

  private change(id: string, changes: Partial<SDModel>): void {
    this.state.setState(({ models }) => ({
      models: models.map((model) => (model.id === id ? { ...model, ...changes } : model)),
    }));
  }
}
