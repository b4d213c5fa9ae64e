import { createStore } from 'zustand/vanilla';
import { TRANSLATOR_ARCHIVE } from '../../../config/downloads.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../../models/languagePairs.ts';
import { folderDownloads } from '../../downloads/FolderDownloads.ts';
import { isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { OpusMTService } from './OpusMTService.ts';

const NOT_AVAILABLE = 'This language pair is not available.';
/** Where nothing is published under a name, servers ask who wants to know, or say that there is nothing. */
const NOT_PUBLISHED = /answered 40[134]\b/;

interface PairModelsState {
  /** Undefined until looked up. */
  downloadedPairs?: readonly string[];
}

/** The translators on this machine. */
export class PairModels {
  readonly state = createStore<PairModelsState>(() => ({}));

  async refresh(): Promise<void> {
    try {
      this.state.setState({ downloadedPairs: await OpusMTService.getDownloadedPairs() });
    } catch (error) {
      tellError(error);
    }
  }

  /** While the user goes on. True: it is there. */
  async download(pair: string): Promise<boolean> {
    if (!AVAILABLE_LANGUAGE_PAIRS.includes(pair)) {
      tell('Error', NOT_AVAILABLE);
      return false;
    }
    const { fromLangName, toLangName } = OpusMTService.getModelFromPair(pair);
    try {
      const isThere = await folderDownloads.fetch({
        archive: TRANSLATOR_ARCHIVE + pair,
        folder: OpusMTService.getModelPath(pair),
        files: ['model.bin', 'source.spm'],
        title: `${fromLangName} - ${toLangName}`,
      });
      await this.refresh();
      return isThere;
    } catch (error) {
      const message = messageOf(error);
      tell('Error', NOT_PUBLISHED.test(message) ? NOT_AVAILABLE : `Failed to download model: ${message}`);
      return false;
    }
  }

  /** False: the user keeps it. */
  async delete(pair: string, t: (text: string) => string): Promise<boolean> {
    const question = t('Are you sure you want to delete this model?');
    if (!(await isConfirmed(t('Delete Model'), question, { text: 'OK', style: 'destructive' }))) return false;
    try {
      await OpusMTService.deleteModel(pair);
    } catch (error) {
      tellError(error);
    }
    await this.refresh();
    return true;
  }
}

/** The app's one: a pair may come after its screen has closed. */
export const pairModels = new PairModels();
