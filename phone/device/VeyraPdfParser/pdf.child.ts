import { readFile } from 'node:fs/promises';
import { getDocumentProxy } from 'unpdf';
import { serveProcess } from '../shared/serveProcess.ts';

type Pdf = Awaited<ReturnType<typeof getDocumentProxy>>;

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
