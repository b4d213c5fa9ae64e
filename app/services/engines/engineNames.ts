/*
 * Builds the texts by which the user recognises an engine: its file, or its model and server, or
 * the title of a saved one. Local paths are shortened by shownPath before modelName takes the file
 * name, while cloud engines are named from their record alone.
 */
import { t } from '../../i18n/translation.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { getFilenameFromPath, shownAddress } from '../utils/paths.ts';
import { tryDecodeURIComponent } from '../utils/text.ts';

export const SERVICES = { openai: 'OpenAI', claude: 'Claude', cohere: 'Cohere' };

/** The path for display. Only addresses of linked files are encoded. */
export const shownPath = (path: string) =>
  path.startsWith('content://') ? tryDecodeURIComponent(path) : path.replace(/^(file:\/\/)?\/documents\/+/, '');

export const modelName = (path: string) => getFilenameFromPath(shownPath(path));

/** The model of an engine and its server. */
export function modelAndServer({ type, modelPath, apiModel }: InferenceSettings): string {
  if (type === 'local') return modelName(modelPath);
  if (type === 'veyra-cloud') return `${apiModel || modelPath} · Veyra Cloud`;
  const server = type === 'cohere' ? SERVICES.cohere : shownAddress(modelPath).replace(/^https?:\/\/([^/]*).*$/i, '$1');
  return `${apiModel || t(`${SERVICES[type]} Default Model`)} · ${server}`;
}

export const savedEngineName = ({ title }: InferenceSettings, index: number) =>
  title || `${t('Custom Preset')} #${index + 1}`;
