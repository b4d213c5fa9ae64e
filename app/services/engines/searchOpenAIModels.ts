import { phone } from '../../../phone/ports/phone.ts';
import { keyToSend, withoutKey } from '../chat/replies/apiKey.ts';
import { messageOf } from '../utils/errors.ts';
import type { EngineSettings } from './EngineSettings.ts';

/** Ids of the models that the server of an endpoint offers, in order. None after a failure, which the user is told. */
export async function searchOpenAIModels(
  settings: EngineSettings,
  { apiEndpoint, apiKey }: { apiEndpoint: string; apiKey: string },
): Promise<string[]> {
  if (!apiEndpoint) {
    settings.alert('Error', 'Please enter OpenAI API Endpoint');
    return [];
  }
  try {
    return await readModelIds(apiEndpoint, keyToSend(apiKey));
  } catch (error) {
    settings.alert('Error', `Failed to fetch OpenAI models: ${withoutKey(messageOf(error), apiKey)}`);
    return [];
  }
}

async function readModelIds(apiEndpoint: string, apiKey: string): Promise<string[]> {
  const { origin } = new URL(apiEndpoint);
  const { ok, status, statusText, body } = await phone.http.request({
    url: `${origin}${origin.includes('openrouter') ? '/api' : ''}/v1/models`,
    headers: apiKey ? { Authorization: `Bearer ${apiKey}` } : {},
  });
  if (!ok) throw new Error(`Error fetching models: ${status} ${statusText} - ${body}`);
  return idsIn(body).sort();
}

function idsIn(body: string): string[] {
  try {
    const { data } = JSON.parse(body) as { data: { id: string }[] };
    return data.map(({ id }) => id);
  } catch {
    throw new Error('The answer is no list of models. Is this the address of an API?');
  }
}
