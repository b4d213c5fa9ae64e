import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { getExtension, lastPart } from '../utils/paths.ts';

/** Uploads a picture, and returns its address on the hub. */
export async function uploadImageToVeyraApiCharacterHub(path: string, signal?: AbortSignal): Promise<{ url: string }> {
  if (!VEYRA_API_URL) throw new Error('Veyra Cloud is not set up');
  const response = await phone.http.upload(`${VEYRA_API_URL}/character/image`, {
    field: 'data',
    path: path.startsWith('file://') ? path : `file://${path}`,
    fileName: lastPart(path),
    type: `image/${getExtension(path)}`,
    signal,
  });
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
