import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import { askReader } from './askReader.ts';
import { readUnzipped } from './readUnzipped.ts';
import { MAXIMUM_TEXT_LENGTH, TOO_LONG } from './readWhole.ts';

/** First bytes of files from old Word versions, and of new ones with a password. */
const OLD_FORMAT = [0xd0, 0xcf, 0x11, 0xe0];

/** Returns HTML without pictures. */
export async function extractTextFromDocx(path: string): Promise<string> {
  try {
    const bytes = await phone.files.readBytes(path);
    if (OLD_FORMAT.every((byte, index) => bytes[index] === byte)) {
      throw new Error('it comes from an old version of Word or has a password. Save it as a DOCX file without one.');
    }
    await checkSize(path);
    return await askReader('docxToHtml', bytes);
  } catch (error) {
    console.error('Error extracting text from DOCX:', error);
    const isDamaged = /zip|central directory/i.test(messageOf(error));
    const reason = isDamaged ? 'it is damaged, or not a DOCX file.' : messageOf(error);
    throw new Error(t('Failed to extract text from DOCX: {{reason}}', { reason: t(reason) }));
  }
}

/** The unpacked text may be too large, however small the file is. */
const checkSize = (path: string) =>
  readUnzipped(path, async (folder) => {
    await phone.files.delete(`${folder}/word/media`);
    if ((await phone.files.folderSize(folder)) > MAXIMUM_TEXT_LENGTH) throw new Error(TOO_LONG);
  });
