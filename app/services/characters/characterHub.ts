import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';

/** Uploads one picture; its address on the hub is the answer's `url`. */
export async function uploadImageToVeyraApiCharacterHub(path: string): Promise<{ url: string }> {
  if (!VEYRA_API_URL) throw new Error('Veyra Cloud is not set up');
  const response = await phone.http.upload(`${VEYRA_API_URL}/character/image`, {
    field: 'data',
    path: path.startsWith('file://') ? path : `file://${path}`,
    fileName: path.slice(path.lastIndexOf('/') + 1),
    type: `image/${path.slice(path.lastIndexOf('.') + 1)}`,
  });
  const { ok, status, statusText, body } = response;
  if (!ok) throw new Error(`Error uploading image! Status: ${status} ${statusText}; Response: ${body}`);
  return JSON.parse(body);
}
