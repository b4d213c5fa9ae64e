import { serveProcess } from '../shared/serveProcess.ts';
import { readPage } from './readPage.ts';

const operations = {
  readPage,
  /** The browser ends with its process. */
  stop: () => process.exit(),
};

export type PagesProcess = typeof operations;

serveProcess(operations);
