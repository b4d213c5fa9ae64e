import { load } from 'cheerio/slim';
import mammoth from 'mammoth';

export { readWebPage } from '../library/readWebPage.ts';

const NOT_SHOWN = 'script, style';
const BLOCKS =
  'address, article, blockquote, br, dd, div, dt, figcaption, h1, h2, h3, h4, h5, h6, li, p, pre, section, td, th, tr';

export async function docxToHtml(bytes: Uint8Array): Promise<string> {
  // The library reads `arrayBuffer` in a browser and `buffer` in Node.
  const source = { arrayBuffer: bytes, buffer: bytes } as unknown as { arrayBuffer: ArrayBuffer };
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }));
  return (await mammoth.convertToHtml(source, { convertImage })).value;
}

/** Path of an EPUB's package document. */
export function packagePath(container: string): string | undefined {
  return readXml(container)('rootfile').first().attr('full-path');
}

/** Addresses of an EPUB's chapters in reading order, relative to its package document. */
export function chapterAddresses(packageDocument: string): string[] {
  const xml = readXml(packageDocument);
  const items = new Map(
    xml('manifest > item')
      .toArray()
      .map(({ attribs }) => [attribs.id, attribs.href]),
  );
  const chapters = xml('spine > itemref')
    .toArray()
    .map(({ attribs }) => items.get(attribs.idref));
  return chapters.filter((address) => address !== undefined);
}

/** The visible text of a chapter. */
export function chapterText(page: string): string {
  // Chapters are XML, where "<title/>" is a complete element.
  const html = load(page, { xml: { xmlMode: false, recognizeSelfClosing: true } });
  html(NOT_SHOWN).remove();
  // Keeps the texts of neighbouring paragraphs apart.
  for (const block of html(BLOCKS).toArray()) {
    const { next } = block;
    if (next && !(next.type === 'text' && /^\s/.test(next.data))) html(block).append('\n');
  }
  return html('body').text();
}

/** Some books write "opf:item" for "item". */
function readXml(text: string) {
  return load(text.replace(/(<\/?)[\w-]+:/g, '$1'), { xml: true });
}
