import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, PICKED_FILES } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { getExtension } from './paths.ts';

/** A picture on a screen: its address, or the name of a built-in animated background. */
export type ImageReference = { uri?: string | null } | string | null | undefined;

const STORED = `file://${DOCUMENTS}/`;

/** Chat backgrounds and expressions may be short videos. */
export const isVideo = (address: string) => /\.(mp4|m4v|mov|webm)$/i.test(address);

export const invalidPictureError = () =>
  new Error(t('This file is not a picture that can be shown. JPEG, PNG, WebP and GIF files work.'));

/** Throws an error if a picked file isn't a picture that can be shown. */
export async function requirePicture(uri: string): Promise<void> {
  if (!(await phone.images.isPicture(uri))) throw invalidPictureError();
}

/** Deletes the temporary copy of a picked file. Does nothing for other files. */
export async function discardPicked(uri: string): Promise<void> {
  const path = uri.replace('file://', '');
  if (path.startsWith(`${PICKED_FILES}/`)) await phone.files.delete(path);
}

/**
 * Copies a picked picture into a folder of the app's documents. Returns its path relative to the documents; null for no
 * picture. A picture that is already stored isn't copied.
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
