import { phone } from '../../../phone/ports/phone.ts';
import { IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { keyToSend, withoutKey } from '../chat/replies/apiKey.ts';
import { ownValue } from '../utils/values.ts';
import type { PaintOrder } from './PaintOrder.ts';

/** By the server of a web UI that the user runs. */
export async function paintWithWebUi({ model, prompt, settings, signal }: PaintOrder): Promise<string> {
  const { apiKey = '' } = model;
  const { ok, status, body } = await phone.http.request({
    method: 'POST',
    url: model.apiEndpoint,
    headers: {
      'Content-Type': 'application/json',
      ...(apiKey && { Authorization: `Bearer ${keyToSend(apiKey)}` }),
    },
    body: fillTemplate(settings.apiBody, {
      prompt: insideJson(prompt),
      negativePrompt: insideJson(settings.negativePrompt),
      dimensions: settings.dimensions,
      // -1 asks for another picture each time.
      seed: settings.seed > 0 ? settings.seed : -1,
      steps: settings.steps,
      cfg: settings.cfg,
    }),
    signal,
  });
  const said = `${status}; ${withoutKey(body, apiKey)}`;
  if (!ok) throw new Error(`Failed to generate image: ${said}`);
  const [image] = (JSON.parse(body) as { images?: unknown[] } | null)?.images ?? [];
  if (!image || typeof image !== 'string') throw new Error(`No images returned: ${said}`);
  const path = `${IMAGE_GEN_CACHE_PATH}/${crypto.randomUUID()}.jpg`;
  // Some servers send a whole address.
  await phone.files.writeBase64(path, image.replace(/^data:[^,]*,/, ''));
  return path;
}

/** A text as it stands between the quotes of a JSON text. */
const insideJson = (text: string) => JSON.stringify(text).slice(1, -1);

/** All in one go: what a prompt has in curly brackets stays. */
const fillTemplate = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (found, name: string) => String(ownValue(values, name) ?? found));
