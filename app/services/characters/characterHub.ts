import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { getExtension, lastPart } from '../utils/paths.ts';

/** Uploads one picture; its address on the hub is the answer's `url`. */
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
  if (!ok) throw new Error(`Error uploading image! Status: ${status} ${statusText}; Response: ${body}`);
  return JSON.parse(body);
}
