import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { getExtension } from './paths.ts';

/** A picture as screens hold it: where it lies, or the name of a built-in animated background. */
export type ImageReference = { uri?: string | null } | string | null | undefined;

const STORED = `file://${DOCUMENTS}/`;

/** Fails for a picked file that no screen can show. */
export async function requirePicture(uri: string): Promise<void> {
  if (!(await phone.images.isPicture(uri))) throw new Error('This file is not a picture that can be shown.');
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
