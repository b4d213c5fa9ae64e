import { readFile } from 'node:fs/promises';
import { Worker } from 'node:worker_threads';
import { getDocumentProxy } from 'unpdf';
import { serveProcess } from '../shared/serveProcess.ts';

type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;

const MB = 2 ** 20;
/** Beside two copies of the file. A map of a million lines needs 60 MB, 12,000 pages of text need 300. */
const WORKING_MEMORY = 768 * MB;
const LARGEST_MEMORY = 2048 * MB;
const LOOK_EVERY_MS = 100;

/** A few kilobytes can unpack to any size. Only another thread can look while a page is read. */
function watchMemory(fileSize: number): void {
  const largest = Math.min(WORKING_MEMORY + 2 * fileSize, LARGEST_MEMORY);
  const look = `setInterval(() => {
    if (process.memoryUsage.rss() > ${largest}) process.kill(process.pid, 'SIGKILL');
  }, ${LOOK_EVERY_MS})`;
  new Worker(look, { eval: true }).unref();
}

let pdf: Pdf;

const operations = {
  /** Returns the number of pages. */
  async open(file: string): Promise<number> {
    const bytes = new Uint8Array(await readFile(file));
    watchMemory(bytes.length);
    pdf = await getDocumentProxy(bytes, { isEvalSupported: false }).catch((error) => {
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
