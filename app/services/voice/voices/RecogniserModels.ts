/*
 * Tracks which recognition models are on the device and which one is selected. `open` reads the
 * saved selection and then looks for the files of every model. `choose` downloads a model if it
 * isn't listed, looks for the files again and saves the selection. Both report errors to the user
 * instead of throwing them.
 */
import { createStore } from 'zustand/vanilla';
import { VOICE_CHAT_APP_DIR } from '../../../config/folders.ts';
import { STT_MODELS, type STTModel } from '../../../models/STTModels.ts';
import { folderDownloads, hasFiles } from '../../downloads/FolderDownloads.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';

interface RecogniserModelsState {
  selected: STTModel;
  downloadedIds: readonly string[];
}

/** The models for the second, more exact recognition. */
export class RecogniserModels {
  readonly state = createStore<RecogniserModelsState>(() => ({
    selected: STT_MODELS[0] as STTModel,
    downloadedIds: [],
  }));
  /**
   * The model of the latest `choose` call. An earlier call compares its own model with it after
   * the download and gives up if they differ.
   */
  private newest: STTModel | undefined;

  async open(): Promise<void> {
    try {
      this.state.setState({ selected: await UserSettingsService.getVoiceChatSTTModel() });
      await this.refresh();
    } catch (error) {
      tellError(error);
    }
  }

  /** Selects a model, and downloads it first if necessary. Returns whether it was selected. */
  async choose(model: STTModel): Promise<boolean> {
    this.newest = model;
    try {
      if (!this.state.getState().downloadedIds.includes(model.id)) {
        const { id, name: title, size } = model;
        const wanted = { archive: `whisper/${id}`, folder: folderOf(model), files: filesOf(model), title, size };
        if (!(await folderDownloads.fetch(wanted))) return false;
        // Done before the check below, so that a finished download is listed even if another model
        // was chosen meanwhile.
        await this.refresh();
      }
      // Another model was chosen during the download.
      if (this.newest !== model) return false;
      // Saved before it is shown, so a failed save leaves the old selection in the state.
      await UserSettingsService.saveSetting(UserSettingKey.VOICE_CHAT_STT_MODEL, model.id);
      this.state.setState({ selected: model });
      return true;
    } catch (error) {
      tellError(error);
      return false;
    }
  }

  private async refresh(): Promise<void> {
    // Each model gives a list with its id or an empty one, so `[['a'], [], ['c']]` becomes `['a',
    // 'c']`, in the order of `STT_MODELS`.
    const found = await Promise.all(
      STT_MODELS.map(async (model) => ((await hasFiles(folderOf(model), filesOf(model))) ? [model.id] : [])),
    );
    this.state.setState({ downloadedIds: found.flat() });
  }
}

/** Shared by the whole app, because downloads continue after the screen has closed. */
export const recogniserModels = new RecogniserModels();

/**
 * Set only after `recogniserModels` has been created, so the constructor and the field
 * initialisers of the class must not call it.
 */
const folderOf = ({ id }: STTModel) => `${VOICE_CHAT_APP_DIR}/${id}`;

const filesOf = (model: STTModel) => [model.encoderFilename, model.decoderFilename, model.tokensFilename];
