import { serveProcess } from '../shared/serveProcess.ts';
import { LoadedModels } from './LoadedModels.ts';
import { openSummariser } from './openSummariser.ts';
import { openTranslator } from './openTranslator.ts';

const models = new LoadedModels();

const operations = {
  translate: (folder: string, sentence: string): Promise<string> => models.write(folder, sentence, openTranslator),
  summarise: (folder: string, text: string): Promise<string> => models.write(folder, text, openSummariser),
  release: (folder: string): Promise<void> => models.release(folder),
};

export type CTranslate2Process = typeof operations;

serveProcess(operations);
