import { phone } from '../../../../phone/ports/phone.ts';
import { getExtension } from '../../utils/paths.ts';
import { isVisible } from '../../utils/text.ts';
import { decodeText, NO_TEXT } from './decodeText.ts';
import { extractTextFromDocx } from './extractTextFromDocx.ts';
import { extractTextFromEpub } from './extractTextFromEpub.ts';
import { LONGEST_TEXT, readWhole, TOO_LONG } from './readWhole.ts';

/** Files that hold their own text in them, such as pictures, between quotes or in "url(…)". */
const EMBEDDED = /"data:\w+\/[^"]*"|'data:\w+\/[^']*'|\(data:\w+\/[^()]*\)/g;

/** `onProgress` hears of long books which part has been read. */
export async function extractTextFromFileUri(uri: string, onProgress?: (part: number) => void): Promise<string> {
  const path = await findFile(uri);
  const kind = getExtension(path).toLowerCase();
  const text = await readText(path, kind, onProgress);
  if (!isVisible(text)) throw new Error(kind === 'pdf' ? SCANNED : NO_TEXT);
  if (text.length > LONGEST_TEXT) throw new Error(TOO_LONG);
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
      return decodeText(await readWhole(path)).replace(EMBEDDED, '""');
    case 'txt':
    case 'json':
      return decodeText(await readWhole(path));
    default:
      throw new Error('Unsupported document format.');
  }
}

const SCANNED = 'This PDF holds no text. Its pages are probably scanned: a program that recognises text can add it.';

/** Addresses from outside may have escapes that the phone doesn't know; names on it may look as if they had some. */
async function findFile(uri: string): Promise<string> {
  if (uri.startsWith('content://') || (await phone.files.exists(uri))) return uri;
  try {
    return decodeURI(uri);
  } catch {
    return uri;
  }
}
