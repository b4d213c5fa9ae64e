/*
 * Turns an unpacked EPUB into one plain text. The container names the package file, the package
 * file lists the chapter addresses, and each address is resolved against the package file before
 * its chapter is read. A chapter that fails is logged and left out, so one broken address doesn't
 * cost the reader the whole book.
 */
import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import { askReader } from './askReader.ts';
import { decodeText } from './decodeText.ts';
import { readUnzipped } from './readUnzipped.ts';
import { MAXIMUM_TEXT_LENGTH, readWhole } from './readWhole.ts';

/** The text of all chapters, in reading order. */
export async function extractTextFromEpub(path: string, onProgress?: (part: number) => void): Promise<string> {
  try {
    // The folder exists only until this callback settles, so `readBook` has to await all its
    // reads.
    return await readUnzipped(path, (folder) => readBook(folder, onProgress));
  } catch (error) {
    console.error('Error extracting text from EPUB:', error);
    throw /central directory/.test(messageOf(error)) ? new Error('This EPUB is damaged, or not an EPUB.') : error;
  }
}

async function readBook(folder: string, onProgress?: (part: number) => void): Promise<string> {
  const read = async (file: string) => decodeText(await readWhole(`${folder}${file}`));
  const packagePath = await askReader('packagePath', await read('/META-INF/container.xml'));
  if (!packagePath) throw new Error('Root file path not found in container.xml');
  // The container gives a plain path, not a URL. Each part is encoded so that a "%" or "#" in a
  // folder's name stays part of the name.
  const packageFile = resolve('', packagePath.split('/').map(encodeURIComponent).join('/'));
  const addresses = await askReader('chapterAddresses', await read(packageFile));
  const chapters = new Map<string, string>();
  let length = 0;
  for (const [index, address] of addresses.entries()) {
    try {
      const file = resolve(packageFile, address);
      // Several addresses may point into one file.
      if (chapters.has(file)) continue;
      const text = await askReader('chapterText', await read(file));
      chapters.set(file, text);
      length += text.length;
    } catch (error) {
      console.error('Error reading chapter:', messageOf(error));
    }
    // Text beyond the limit is refused by `extractTextFromFileUri`, so further chapters would be
    // read in vain.
    if (length > MAXIMUM_TEXT_LENGTH) break;
    onProgress?.((index + 1) / addresses.length);
  }
  const text = [...chapters.values()].join('\n\n').trim();
  if (!text) throw new Error('This EPUB holds no chapter that can be read. It may be protected against copying.');
  return text;
}

/** The file that an address in `file` points to. It can't lead out of the book. */
function resolve(file: string, address: string): string {
  const book = 'file://';
  // `file` is already decoded and must be encoded again to serve as a base. From
  // "/book/content.opf", "Part%201.xhtml" gives "/book/Part 1.xhtml"; a "#top" isn't part of
  // `pathname`.
  const { protocol, host, pathname } = new URL(address, book + file.split('/').map(encodeURIComponent).join('/'));
  if (protocol !== 'file:' || host) throw new Error(t('{{address}} lies outside the book', { address }));
  return decodeURIComponent(pathname);
}
