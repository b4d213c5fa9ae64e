import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { messageOf } from '../utils/errors.ts';
import { NO_ANSWER } from './downloadLinks.ts';
import { discardArchive, prepareArchive } from './downloadSources.ts';

/** Moves a fetched archive's files into a mini-app's folder. An archive that is of no use goes. */
export async function unpackArchive(name: string, target: string, folder = DOCUMENTS): Promise<void> {
  try {
    const archive = await prepareArchive(name, folder);
    if (archive) await phone.zip.unzip(archive, target);
  } catch (error) {
    if (messageOf(error) !== NO_ANSWER) await discardArchive(name, folder);
    throw error;
  }
}
