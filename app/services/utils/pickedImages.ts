import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, PICKED_FILES } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { getExtension } from './paths.ts';

/** A picture as screens hold it: where it lies, or the name of a built-in animated background. */
export type ImageReference = { uri?: string | null } | string | null | undefined;

const STORED = `file://${DOCUMENTS}/`;

/** A short film may stand in place of a picture behind chats and for moods. */
export const isFilm = (address: string) => /\.(mp4|m4v|mov|webm)$/i.test(address);

export const noPicture = () =>
  new Error(t('This file is not a picture that can be shown. JPEG, PNG, WebP and GIF files work.'));

/** Fails for a picked file that no screen can show. */
export async function requirePicture(uri: string): Promise<void> {
  if (!(await phone.images.isPicture(uri))) throw noPicture();
}

/** Deletes the copy that the phone has made of a picked file. Other files stay. */
export async function discardPicked(uri: string): Promise<void> {
  const path = uri.replace('file://', '');
  if (path.startsWith(`${PICKED_FILES}/`)) await phone.files.delete(path);
}

/**
 * Brings a picked picture into a folder of the app's documents and gives its path there, relative to the documents.
 * What is stored already stays where it is. Null for no picture.
 */
export async function copyIfUserSelectedImage(
  image: ImageReference,
  folder: string,
  name: string,
): Promise<string | null> {
  if (typeof image === 'string') return image.startsWith('rive') ? image : null;
  const uri = image?.uri;
  if (!uri) return null;
  if (uri.startsWith(STORED)) return uri.slice(STORED.length);
  if (!uri.startsWith('file://') && !uri.startsWith('content://')) return uri;
  const ending = (uri.startsWith('file://') && getExtension(uri).toLowerCase()) || 'png';
  const stored = `${folder}/${name}.${ending}`;
  await phone.files.copy(uri, `${DOCUMENTS}/${stored}`);
  return stored;
}
