import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { errorMessageIn } from '../chat/replies/cloudRequest.ts';
import { Refusal, withAccount } from '../cloud/withAccount.ts';
import type { GenerationRequest } from './GenerationRequest.ts';

const MAX_SEED = 10_000;

/** Generates a picture with Veyra Cloud. The user must be signed in. */
export const generateInCloud = (request: GenerationRequest): Promise<string> =>
  withAccount((accessToken) => generate(request, accessToken), 'Not logged in to Veyra Cloud');

async function generate(request: GenerationRequest, accessToken: string): Promise<string> {
  const { model, prompt, settings, signal } = request;
  const { steps, cfg, negativePrompt: negative_prompt } = settings;
  const seed = settings.seed > 0 ? settings.seed : Math.floor(Math.random() * MAX_SEED);
  const { ok, status, body } = await phone.http.request({
    method: 'POST',
    url: `${VEYRA_API_URL}/task/generate-image`,
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` },
    body: JSON.stringify({ model_id: model.id, prompt, negative_prompt, seed: seed > 0 ? seed : -1, steps, cfg }),
    signal,
  });
  if (status === 401) {
    throw new Refusal(status, 'You are logged out of Veyra Cloud. Please login again to generate images.');
  }
  if (!ok) throw new Refusal(status, t('Failed to generate image: {{answer}}', { answer: errorMessageIn(body) }));
  const fetched = `${IMAGE_GEN_CACHE_PATH}/${crypto.randomUUID()}.jpg`;
  const answer: { image_url?: string; image_base64?: string } | null = JSON.parse(body);
  if (answer?.image_url) await phone.http.download(answer.image_url, fetched, { signal });
  else if (answer?.image_base64) await phone.files.writeBase64(fetched, answer.image_base64);
  else throw new Error(t('No images returned: {{answer}}', { answer: `${status}; ${body}` }));
  return rename(fetched, `${IMAGE_GEN_CACHE_PATH}/seed${seed}_steps${steps}_cfg${cfg}`);
}

/** Moves the file to a path with the seed in its name. Adds a number if that name exists. */
function rename(fetched: string, wanted: string): Promise<string> {
  return inTurn(IMAGE_GEN_CACHE_PATH, async () => {
    let path = `${wanted}.jpg`;
    for (let number = 2; await phone.files.exists(path); number++) path = `${wanted}_${number}.jpg`;
    await phone.files.move(fetched, path);
    return path;
  });
}
