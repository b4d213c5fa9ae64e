import { giveWay } from '../shared/background.ts';
import { serveProcess } from '../shared/serveProcess.ts';
import { LoadedModels } from './LoadedModels.ts';
import { openSummariser } from './openSummariser.ts';
import { openTranslator } from './openTranslator.ts';

const models = new LoadedModels();

const operations = {
  translate: (folder: string, sentence: string): Promise<string> => models.write(folder, sentence, openTranslator),
  /** Only done in the background, so call it in a process of its own. */
  summarise(folder: string, text: string): Promise<string> {
    giveWay();
    return models.write(folder, text, openSummariser);
  },
  release: (folder: string): Promise<void> => models.release(folder),
};

export type CTranslate2Process = typeof operations;

serveProcess(operations);
