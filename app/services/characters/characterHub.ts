import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { getExtension, lastPart } from '../utils/paths.ts';
import { invalidPictureError } from '../utils/pickedImages.ts';

/** Uploads a picture without its metadata, and returns its address on the hub. */
export async function uploadImageToVeyraApiCharacterHub(
  original: string,
  signal?: AbortSignal,
): Promise<{ url: string }> {
  if (!VEYRA_API_URL) throw new Error('Veyra Cloud is not set up');
  const path = await phone.images.withoutMetadata(original).catch((error) => {
    console.warn('The picture was not drawn again:', error);
    throw invalidPictureError();
  });
  const response = await phone.http
    .upload(`${VEYRA_API_URL}/character/image`, {
      field: 'data',
      path: `file://${path}`,
      fileName: lastPart(path),
      type: `image/${getExtension(path)}`,
      signal,
    })
    .finally(() => phone.files.delete(path));
  const { ok, status, statusText, body } = response;
  if (!ok)
    throw new Error(
      t('Error uploading image! Status: {{status}}; Response: {{answer}}', {
        status: `${status} ${statusText}`,
        answer: body,
      }),
    );
  return JSON.parse(body);
}
