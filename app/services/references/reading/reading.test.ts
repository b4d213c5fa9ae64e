/*
 * Runs the text extraction from end to end: the helpers write a file through `phone`, then pass
 * its address to `extractTextFromFileUri` and look at the text or the error. Archives are built
 * from their members, PDFs from a few lines of page code. The last group uses small or repetitive
 * input that would be costly to read without limits.
 */
import { constants, deflateRawSync, deflateSync } from 'node:zlib';
import { describe, expect, test } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { loadTranslations, setInterfaceLanguage } from '../../../i18n/translation.ts';
import { extractTextFromFileUri } from './extractTextFromFileUri.ts';

/**
 * At 5,022 characters it is long enough for a length check to show whether a picture stayed in the
 * text.
 */
const PICTURE = `data:image/png;base64,${'A'.repeat(5000)}`;
const GREETING = 'Grüße, Drache';

async function extract(name: string, content: string | number[] | Uint8Array): Promise<string> {
  const path = `/temporary/${name}`;
  // A string is written as UTF-8. Tests of other encodings pass the bytes themselves.
  await phone.files.writeBytes(path, typeof content === 'string' ? Buffer.from(content) : Uint8Array.from(content));
  return extractTextFromFileUri(`file://${path}`);
}

/** Writes an EPUB or DOCX file, which is a ZIP archive, and extracts its text. */
async function extractArchive(name: string, members: Record<string, string>): Promise<string> {
  // A fresh folder for each archive keeps members of an earlier test out of it.
  const folder = `/temporary/members-${crypto.randomUUID()}`;
  for (const [member, text] of Object.entries(members)) {
    // Cuts off the last part of the path, so that "book/content.opf" makes the folder "book"
    // before the file is written.
    await phone.files.makeFolder(`${folder}/${member}`.replace(/\/[^/]*$/, ''));
    await phone.files.writeText(`${folder}/${member}`, text);
  }
  return extractTextFromFileUri(await phone.zip.zip(folder, `/temporary/${name}`));
}

/**
 * Low byte first and without a mark; the table puts the mark in front. `swap16` changes a buffer
 * in place, which is why the other byte order is made from a copy.
 */
const utf16 = Buffer.from(GREETING, 'utf16le');

test.each([
  ['utf-8 with a mark', [0xef, 0xbb, 0xbf, ...Buffer.from(GREETING)]],
  ['utf-16', [0xff, 0xfe, ...utf16]],
  ['utf-16 the other way round', [0xfe, 0xff, ...Buffer.from(utf16).swap16()]],
  ['an old Windows', Buffer.from(GREETING, 'latin1')],
])('a text in %s is readable', async (name, bytes) => {
  // The name tests two more rules: a lone "%" can't be decoded and must be taken as it is, and an
  // extension in capitals counts like one in small letters.
  expect(await extract(`${name} 100%.TXT`, bytes)).toBe(GREETING);
});

/** Texts in old encodings. */
test.each([
  ['ja', '竜は眠る。カレー', '97b382cd96b082e98142834a838c815b'],
  ['ja', '竜は眠る。', 'ceb5a4cfccb2a4eba1a3'],
  ['zh', '龙在睡觉。', 'c1fad4dacbafbef5a1a3'],
  ['ko', '용이 잔다.', 'bfebc0cc20c0dcb4d92e'],
  ['ru', 'Дракон спит', 'c4f0e0eaeeed20f1efe8f2'],
  ['ru', 'Le café fermé', '4c6520636166e9206665726de9'],
  ['pl', 'Śpi żółty wąż', '8c706920bff3b374792077b9bf'],
  ['pl', 'Śpi żółty wąż', 'a6706920bff3b374792077b1bf'],
  ['vi', 'Rồng ngủ', '52f4cc6e67206e6775d2'],
  ['en', 'Le café fermé', '4c6520636166e9206665726de9'],
])('an old text is read as is usual in the language %s: %s', async (language, text, hex) => {
  // The same bytes mean different letters in different encodings, and the interface language helps
  // to choose. It isn't followed blindly: the French row must give "é" under "ru" too, where the
  // usual Cyrillic encoding has "й" for that byte.
  await loadTranslations(language);
  setInterfaceLanguage(language);
  const bytes = Buffer.from(hex, 'hex');
  // The language is shared by all tests in this file, so it is set back even if the extraction
  // fails.
  const read = await extract('old.txt', bytes).finally(() => setInterfaceLanguage('en'));
  expect(read).toBe(text);
});

test('pages keep their markup, but no pictures', async () => {
  const html = `<style>p { background: url(${PICTURE}) }</style><p>Tea<img src="${PICTURE}">`;
  // In the style the brackets go with the picture, in the attribute only the content between the
  // quotes changes.
  expect(await extract('a.html', html)).toBe('<style>p { background: url"" }</style><p>Tea<img src="">');
});

const CONTAINER = '<container><rootfiles><rootfile full-path="book/content.opf"/></rootfiles></container>';
const page = (body: string) => `<html><head><title/></head><body>${body}</body></html>`;

test('chapters of a book come in reading order, from inside the book alone', async () => {
  // Only the first two addresses add a chapter. The third stops at the root of the book, where no
  // such file exists, the fourth is missing, the fifth has another protocol, and the last one
  // leads to the first file again once "%20" is decoded and the fragment dropped.
  const items = [
    'Part%201.xhtml',
    '../more/two.xhtml#top',
    '../../../temporary/secret.txt',
    'missing.xhtml',
    'http://example.com/three.xhtml',
    'Part 1.xhtml#o8',
  ];
  // This file does exist outside the book, so a wrongly resolved path would show up as "secret" in
  // the text.
  await phone.files.writeText('/temporary/secret.txt', 'secret');
  const text = await extractArchive('book.epub', {
    'META-INF/container.xml': CONTAINER,
    'book/content.opf': `<opf:package xmlns:opf="http://www.idpf.org/2007/opf">
      <opf:manifest>${items.map((href, id) => `<opf:item id="${id}" href="${href}"/>`).reverse()}</opf:manifest>
      <opf:spine>${items.map((_, id) => `<opf:itemref idref="${id}"/>`)}</opf:spine></opf:package>`,
    'book/Part 1.xhtml': page('<h1>One</h1><p>Once&nbsp;upon</p> <p>a time</p><style>p {}</style>'),
    'more/two.xhtml': page('The end'),
  });
  // The manifest is written in reverse, so this order can only come from the spine. The style is
  // gone, and the no-break space is kept.
  expect(text).toBe('One\nOnce\u00a0upon a time\n\nThe end');
  // The unpacked folder must be gone once the text is returned.
  expect((await phone.files.list('/caches')).filter(({ name }) => name.startsWith('temp_epub_'))).toEqual([]);
});

test('a Word document becomes HTML without its pictures', async () => {
  const drawing = `<w:drawing><a:blip xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" r:embed="p"/></w:drawing>`;
  const type = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  // Both relationship files use the id "p". An id counts only within its own file: in the first it
  // leads to the document, in the second to the picture that the drawing embeds.
  const links = (target: string, kind: string) =>
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="p" Type="${type}/${kind}" Target="${target}"/></Relationships>`;
  const html = await extractArchive('letter.docx', {
    '_rels/.rels': links('word/document.xml', 'officeDocument'),
    'word/_rels/document.xml.rels': links('media/p.png', 'image'),
    'word/media/p.png': PICTURE,
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="${type}"><w:body><w:p><w:r><w:t>Dear dragon</w:t>${drawing}</w:r></w:p></w:body></w:document>`,
  });
  expect(html).toMatch(/^<p>Dear dragon/);
  // The picture alone has over 5,000 characters, so a result this short can't contain it.
  expect(html.length).toBeLessThan(100);
});

/** A PDF with one page of text. */
const pdf = (...lines: string[]) => {
  // Each line is drawn with `Tj`, and `T*` moves down to the next. Without lines the page is valid
  // but draws no text, which stands for a scanned one.
  const stream = `BT /F1 12 Tf 14 TL 50 700 Td ${lines.map((line) => `(${line}) Tj T*`).join(' ')} ET`;
  return `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>endobj
4 0 obj<</Length ${stream.length}>>stream
${stream}
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`;
};

test('lines of a PDF, and words that go on in the next one', async () => {
  // A hyphen at the end of a line is dropped and the word joined, while "Hello" keeps its line
  // break.
  expect(await extract('a.pdf', pdf('Hello', 'dra-', 'gon'))).toBe('Hello\ndragon');
});

test('a small PDF that unpacks to gigabytes is left before it takes all memory', async () => {
  // The same packed part again and again, packed once more.
  const part = deflateRawSync(Buffer.alloc(1 << 26, ' '), { finishFlush: constants.Z_FULL_FLUSH });
  // Each part unpacks to 64 MiB, so 64 of them make 4 GiB. The full flush leaves a part open at
  // its end, so copies can follow each other after a single zlib header. Deflate shrinks data
  // about 1,000 to 1 at best, which would still leave some 4 MB; only the second packing gets
  // below the 100,000 bytes checked further down.
  const packed = deflateSync(Buffer.concat([Buffer.from([0x78, 0x9c]), ...Array(64).fill(part)]));
  // Takes a plain PDF apart around its page stream, so that the packed stream can take its place.
  // Its dictionary names the filter twice, once for each packing.
  const [before = '', after = ''] = pdf('x').split(/<<\/Length.*?endstream/s);
  const head = `${before}<</Length ${packed.length}/Filter[/FlateDecode/FlateDecode]>>stream\n`;
  const bytes = Buffer.concat([Buffer.from(head), packed, Buffer.from(`\nendstream${after}`)]);
  expect(bytes.length).toBeLessThan(100_000);
  await expect(extract('bomb.pdf', bytes)).rejects.toThrow('This PDF holds more than can be read.');
});

// `toThrow` looks for the given string within the message, so the beginning of a longer reason is
// enough.
test.each([
  ['scanned.pdf', pdf(), 'This PDF holds no text.'],
  ['no.pdf', 'text', 'Invalid PDF structure.'],
  ['no.epub', 'text', 'This EPUB is damaged, or not an EPUB.'],
  ['no.docx', 'text', 'Failed to extract text from DOCX: it is damaged'],
  ['old.doc', [0xd0, 0xcf, 0x11, 0xe0, 0], 'Failed to extract text from DOCX: it comes from an old version'],
  ['program.txt', 'ELF\0\0', 'This file holds no text.'],
  ['blank.txt', ' \n', 'This file holds no text.'],
  ['notes.odt', 'text', 'Unsupported document format.'],
])('%s fails with a reason', async (name, content, reason) => {
  await expect(extract(name, content)).rejects.toThrow(reason);
});

test('a book without a readable chapter fails', async () => {
  // The package lists no chapter, so the loop over chapters never runs and the joined text is
  // empty. The second book fails earlier, because its container names no package file.
  const members = { 'META-INF/container.xml': CONTAINER, 'book/content.opf': '<package/>' };
  await expect(extractArchive('empty.epub', members)).rejects.toThrow('holds no chapter');
  await expect(extractArchive('bare.epub', { 'META-INF/container.xml': '<container/>' })).rejects.toThrow(
    'Root file path not found in container.xml',
  );
});

/** Small files that would need too much memory or time. */
describe('bombs', () => {
  // All `count` entries of the spine point to the same chapter.
  const book = (chapter: string, count: number) => ({
    'META-INF/container.xml': CONTAINER,
    'book/content.opf': `<package><manifest><item id="a" href="a.html"/></manifest>
      <spine>${'<itemref idref="a"/>'.repeat(count)}</spine></package>`,
    'book/a.html': chapter,
  });

  test('too much text is refused', async () => {
    // This has 1,050,000 characters, so 50 chapters come to 52.5 million, above the limit of 50
    // million. No single chapter is too long: it is the sum that has to be noticed.
    const million = 'dragon '.repeat(150_000);
    const chapters = Array.from({ length: 50 }, (_, index) => `${index}.html`);
    const long = {
      ...book('', 0),
      'book/content.opf': `<package><manifest>${chapters.map((name) => `<item id="${name}" href="${name}"/>`).join('')}</manifest>
        <spine>${chapters.map((name) => `<itemref idref="${name}"/>`).join('')}</spine></package>`,
      ...Object.fromEntries(chapters.map((name) => [`book/${name}`, page(million)])),
    };
    await expect(extractArchive('long.epub', long)).rejects.toThrow('more text than can be');
    const members = { 'word/document.xml': million.repeat(50), 'word/media/a.png': 'picture' };
    await expect(extractArchive('huge.docx', members)).rejects.toThrow('DOCX: This file holds more text than can be');
  });

  test('what repeats itself takes no longer for that', async () => {
    // The chapter is read once; the other 99,999 addresses resolve to a file that `readBook`
    // already has.
    expect(await extractArchive('again.epub', book(page('dragon'), 100_000))).toBe('dragon');
    // Nothing matches here, so all 300,000 × 8 characters remain. The pattern for embedded data
    // stops at the next opening bracket; if it ran past it, each of the 300,000 starts would
    // search the rest of the text.
    expect(await extract('data.html', '(data:a/'.repeat(300_000))).toHaveLength(2_400_000);
    const text = await extractArchive('short.epub', book(page('<p>a</p>'.repeat(300_000)), 1));
    // 300,000 letters with 299,999 line breaks between them.
    expect(text).toHaveLength(599_999);
  });
});
