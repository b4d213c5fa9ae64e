import { readFile } from 'node:fs/promises';
import { Worker } from 'node:worker_threads';
import { getDocumentProxy } from 'unpdf';
import { serveProcess } from '../shared/serveProcess.ts';

type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;

const LARGEST_MEMORY = 2 * 2 ** 30;
const LOOK_EVERY_MS = 100;

// A few kilobytes can unpack to any size. Only another thread can look while a page is read.
new Worker(
  `setInterval(() => {
    if (process.memoryUsage.rss() > ${LARGEST_MEMORY}) process.kill(process.pid, 'SIGKILL');
  }, ${LOOK_EVERY_MS})`,
  { eval: true },
).unref();

let pdf: Pdf;

const operations = {
  /** Returns the number of pages. */
  async open(file: string): Promise<number> {
    pdf = await getDocumentProxy(new Uint8Array(await readFile(file)), { isEvalSupported: false }).catch((error) => {
      throw error.name === 'PasswordException' ? new Error('This PDF is protected by a password.') : error;
    });
    return pdf.numPages;
  },
  /** The first page has the number 1. */
  async readPage(number: number): Promise<string> {
    const page = await pdf.getPage(number);
    const { items } = await page.getTextContent();
    page.cleanup();
    return items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join('');
  },
};

export type PdfProcess = typeof operations;

serveProcess(operations);
