/*
 * Finds the file behind an address, picks a reader by its extension and checks the result.
 * Whichever reader ran, the text must hold something visible and stay within the length limit,
 * otherwise the call throws. HTML and DOCX keep markup in their text, while the other kinds give
 * it as the reader or decoder returns it.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { getExtension } from '../../utils/paths.ts';
import { isVisible } from '../../utils/text.ts';
import { decodeText, NO_TEXT } from './decodeText.ts';
import { extractTextFromDocx } from './extractTextFromDocx.ts';
import { extractTextFromEpub } from './extractTextFromEpub.ts';
import { MAXIMUM_TEXT_LENGTH, readWhole, TOO_LONG } from './readWhole.ts';

/** Data URLs, such as embedded pictures, between quotes or in "url(…)". */
const EMBEDDED = /"data:\w+\/[^"]*"|'data:\w+\/[^']*'|\(data:\w+\/[^()]*\)/g;

/** `onProgress` gets the part that has been read, from 0 to 1. */
export async function extractTextFromFileUri(uri: string, onProgress?: (part: number) => void): Promise<string> {
  const path = await findFile(uri);
  const kind = getExtension(path).toLowerCase();
  const text = await readText(path, kind, onProgress);
  if (!isVisible(text)) throw new Error(kind === 'pdf' ? SCANNED : NO_TEXT);
  if (text.length > MAXIMUM_TEXT_LENGTH) throw new Error(TOO_LONG);
  return text;
}

async function readText(path: string, kind: string, onProgress?: (part: number) => void): Promise<string> {
  switch (kind) {
    case 'pdf':
      return phone.VeyraPdfParser.extractText(path, onProgress);
    case 'epub':
      return extractTextFromEpub(path, onProgress);
    case 'docx':
    case 'doc':
      return extractTextFromDocx(path);
    case 'html':
      // The match includes its quotes or brackets, so `url(data:…)` becomes `url""` and
      // `src="data:…"` becomes `src=""`.
      return decodeText(await readWhole(path)).replace(EMBEDDED, '""');
    case 'txt':
    case 'json':
      return decodeText(await readWhole(path));
    default:
      throw new Error('Unsupported document format.');
  }
}

const SCANNED = 'This PDF holds no text. Its pages are probably scanned: a program that recognises text can add it.';

/** Decodes the address only if there is no file with exactly this name. */
async function findFile(uri: string): Promise<string> {
  // Decoding first would miss a file whose real name contains something like "%20".
  if (uri.startsWith('content://') || (await phone.files.exists(uri))) return uri;
  try {
    return decodeURI(uri);
  } catch {
    // `decodeURI` throws on a "%" that starts no valid escape, as in "100%.txt". Such a name is
    // then meant literally.
    return uri;
  }
}
