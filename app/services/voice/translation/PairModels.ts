import { createStore } from 'zustand/vanilla';
import { TRANSLATOR_ARCHIVE } from '../../../config/downloads.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../../models/languagePairs.ts';
import { folderDownloads } from '../../downloads/FolderDownloads.ts';
import { isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { OpusMTService } from './OpusMTService.ts';

const NOT_AVAILABLE = 'This language pair is not available.';
/** Responses of servers for missing files. Some ask for a login. */
const NOT_PUBLISHED = /answered 40[134]\b/;

interface PairModelsState {
  /** Undefined until it is loaded. */
  downloadedPairs?: readonly string[];
}

/** Downloads and deletes translation models. */
export class PairModels {
  readonly state = createStore<PairModelsState>(() => ({}));

  async refresh(): Promise<void> {
    try {
      this.state.setState({ downloadedPairs: await OpusMTService.getDownloadedPairs() });
    } catch (error) {
      tellError(error);
    }
  }

  /** Downloads a model in the background. Returns whether it is installed. */
  async download(pair: string): Promise<boolean> {
    if (!AVAILABLE_LANGUAGE_PAIRS.includes(pair)) {
      tell('Error', NOT_AVAILABLE);
      return false;
    }
    const { fromLangName, toLangName } = OpusMTService.getModelFromPair(pair);
    try {
      const isInstalled = await folderDownloads.fetch({
        archive: TRANSLATOR_ARCHIVE + pair,
        folder: OpusMTService.getModelPath(pair),
        files: ['model.bin', 'source.spm'],
        title: `${fromLangName} - ${toLangName}`,
      });
      await this.refresh();
      return isInstalled;
    } catch (error) {
      const message = messageOf(error);
      if (NOT_PUBLISHED.test(message)) tell('Error', NOT_AVAILABLE);
      else tell('Error', 'Failed to download model: {{error}}', { error });
      return false;
    }
  }

  /** Returns false if the user cancels. */
  async delete(pair: string): Promise<boolean> {
    const question = 'Are you sure you want to delete this model?';
    if (!(await isConfirmed('Delete Model', question, { text: 'OK', style: 'destructive' }))) return false;
    try {
      await OpusMTService.deleteModel(pair);
    } catch (error) {
      tellError(error);
    }
    await this.refresh();
    return true;
  }
}

/** Shared by the whole app, because downloads continue after the screen has closed. */
export const pairModels = new PairModels();
