import { phone } from '../../../phone/ports/phone.ts';
import { IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { keyToSend, withoutKey } from '../chat/replies/apiKey.ts';
import { ownValue } from '../utils/values.ts';
import type { GenerationRequest } from './GenerationRequest.ts';
import { completeWebUiAddress } from './webUiRequest.ts';

/** Generates a picture with the user's own web UI server. */
export async function generateWithWebUi({ model, prompt, settings, signal }: GenerationRequest): Promise<string> {
  const { apiKey = '' } = model;
  const { ok, status, body } = await phone.http.request({
    method: 'POST',
    url: completeWebUiAddress(model.apiEndpoint),
    headers: {
      'Content-Type': 'application/json',
      ...(apiKey && { Authorization: `Bearer ${keyToSend(apiKey)}` }),
    },
    body: fillTemplate(settings.apiBody, {
      prompt: escapeJson(prompt),
      negativePrompt: escapeJson(settings.negativePrompt),
      dimensions: settings.dimensions,
      // -1 means a random seed.
      seed: settings.seed > 0 ? settings.seed : -1,
      steps: settings.steps,
      cfg: settings.cfg,
    }),
    // Pictures may cost minutes or money.
    once: true,
    signal,
  });
  const response = `${status}; ${withoutKey(body, apiKey)}`;
  if (!ok) throw new Error(t('Failed to generate image: {{answer}}', { answer: response }));
  const [image] = (JSON.parse(body) as { images?: unknown[] } | null)?.images ?? [];
  if (!image || typeof image !== 'string') throw new Error(t('No images returned: {{answer}}', { answer: response }));
  // Some servers send a data URL.
  const content = image.replace(/^data:[^,]*,/, '');
  const path = `${IMAGE_GEN_CACHE_PATH}/${crypto.randomUUID()}.${endingOf(content)}`;
  await phone.files.writeBase64(path, content);
  return path;
}

/** The kinds of pictures, by how they begin in Base64. */
const endingOf = (content: string) =>
  content.startsWith('iVBOR') ? 'png' : content.startsWith('UklGR') ? 'webp' : 'jpg';

/** Escapes a text for use between quotes in JSON. */
const escapeJson = (text: string) => JSON.stringify(text).slice(1, -1);

/** Replaces all placeholders in one step, so that curly brackets in the prompt stay. */
const fillTemplate = (template: string, values: Record<string, string | number>) =>
  template.replace(/\{(\w+)\}/g, (found, name: string) => String(ownValue(values, name) ?? found));
