import { serveProcess } from '../shared/serveProcess.ts';
import { readPage } from './readPage.ts';

const operations = {
  readPage,
  /** The browser ends together with this process. */
  stop: () => process.exit(),
};

export type PagesProcess = typeof operations;

serveProcess(operations);
