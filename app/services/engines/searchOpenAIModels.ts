import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { keyToSend, withoutKey } from '../chat/replies/apiKey.ts';
import { translateError } from '../utils/alerts.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { lacksAddress } from './endpoints.ts';

/** Ids of the models that the server of an endpoint offers, in order. None after a failure, which the user is told. */
export async function searchOpenAIModels(
  settings: EngineSettings,
  { apiEndpoint, apiKey }: { apiEndpoint: string; apiKey: string },
): Promise<string[]> {
  if (lacksAddress({ apiEndpoint })) {
    if (apiEndpoint.trim()) settings.alert('Endpoint', 'It must begin with http:// or https://');
    else settings.alert('Error', 'Please enter OpenAI API Endpoint');
    return [];
  }
  try {
    return await readModelIds(apiEndpoint, keyToSend(apiKey));
  } catch (error) {
    const reason = withoutKey(translateError(error), apiKey);
    settings.alert('Error', t('Failed to fetch OpenAI models: {{reason}}', { reason }));
    return [];
  }
}

/** Most servers list their models next to the chat address, some only at their root. */
async function readModelIds(apiEndpoint: string, apiKey: string): Promise<string[]> {
  const { host, pathname } = new URL(apiEndpoint);
  // With the name and password that the address may hold.
  const at = (path: string) => Object.assign(new URL(apiEndpoint), { pathname: path, search: '', hash: '' }).href;
  const nextToChat = pathname.replace(/(\/chat\/completions)?\/*$/, '/models');
  const atRoot = `${host.includes('openrouter') ? '/api' : ''}/v1/models`;
  try {
    return await readList(at(nextToChat), apiKey);
  } catch (error) {
    if (nextToChat === atRoot) throw error;
    return readList(at(atRoot), apiKey);
  }
}

async function readList(url: string, apiKey: string): Promise<string[]> {
  const headers: Record<string, string> = apiKey ? { Authorization: `Bearer ${apiKey}` } : {};
  const { ok, status, statusText, body } = await phone.http.request({ url, headers });
  if (!ok) throw new Error(t('Error fetching models: {{answer}}', { answer: `${status} ${statusText} - ${body}` }));
  return idsIn(body).sort();
}

function idsIn(body: string): string[] {
  try {
    const answer = JSON.parse(body) as { id: string }[] | { data: { id: string }[] };
    return (Array.isArray(answer) ? answer : answer.data).map(({ id }) => id);
  } catch {
    throw new Error('The answer is no list of models. Is this the address of an API?');
  }
}
