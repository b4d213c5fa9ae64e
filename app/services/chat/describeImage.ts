import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import type { InferenceSettings } from '../../models/User.ts';

const MODEL = `${APP_DATA_PATH}/mobilevlm/mobilevlm2-1.7b.gguf`;
const PROJECTOR = `${APP_DATA_PATH}/mobilevlm/mmproj-model-f16.gguf`;

/** Whether this engine gets pictures in words. An endpoint gets them itself where nothing here could describe them. */
export async function getsPicturesInWords({ type, visionModelPath }: InferenceSettings): Promise<boolean> {
  if (visionModelPath !== 'mobilevlm') return false;
  return (type !== 'openai' && type !== 'claude') || phone.files.exists(MODEL);
}

/** The picture in words, for engines that can't look at it. */
export function describeImage(imageUri: string, viaCloud: boolean): Promise<string> {
  return viaCloud ? describeInCloud(imageUri) : describeOnDevice(imageUri);
}

async function describeOnDevice(imageUri: string): Promise<string> {
  if (!(await phone.files.exists(MODEL))) {
    throw new Error('MobileVLM model not found. Please download the mini-app MobileVLM first.');
  }
  const description = await phone.LlamaCpp.describe_img(MODEL, imageUri.replace('file://', ''), PROJECTOR);
  return description.replaceAll('</s>', '');
}

async function describeInCloud(imageUri: string): Promise<string> {
  const image = await phone.files.readBase64(imageUri);
  const { ok, body } = await phone.http.request({
    method: 'POST',
    url: `${VEYRA_API_URL}/task/describe-image`,
    headers: { 'Content-Type': 'application/json' },
    // The service takes this label for pictures of every kind.
    body: JSON.stringify({ image_base64: `data:image/png;base64,${image}` }),
  });
  const { description } = ok ? JSON.parse(body) : {};
  if (typeof description !== 'string') throw new Error(`Failed to process image: ${body}`);
  return description;
}
