import type { InferenceSettings } from '../../models/User.ts';
import type { ModelSheetEntry } from '../../services/engines/modelEntries.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { getFilenameFromPath } from '../../services/utils/paths.ts';
import { tryDecodeURIComponent } from '../../services/utils/text.ts';

interface CardTexts {
  title: string;
  lines: string[];
}

/** As a user reads it. Only the addresses of linked files are encoded. */
const shownPath = (path: string) =>
  path.startsWith('content://') ? tryDecodeURIComponent(path) : path.replace(/^(file:\/\/)?\/documents\/+/, '');

export const fileTexts = (path: string): CardTexts => ({
  title: getFilenameFromPath(shownPath(path)),
  lines: [shownPath(path)],
});

const SERVICES = { openai: 'OpenAI', claude: 'Claude', cohere: 'Cohere' };

const NONE_CHOSEN =
  "For various reasons, you don't have a base model selected. Please select one using the switch button.";

type Translate = (text: string) => string;

export function engineTexts({ type, modelPath, title, apiModel }: InferenceSettings, t: Translate): CardTexts {
  if (type === 'local')
    return modelPath ? fileTexts(modelPath) : { title: t('No model selected'), lines: [t(NONE_CHOSEN)] };
  if (type === 'veyra-cloud') return { title: title || 'Veyra Cloud', lines: [modelPath] };
  const service = SERVICES[type];
  return { title: title || service, lines: [apiModel || t(`${service} Default Model`)] };
}

export function entryTexts({ kind, data, index }: ModelSheetEntry, t: Translate): CardTexts {
  if (kind === 'local') {
    return { title: data.name, lines: [shownPath(data.path), `${t('Size:')} ${formatBytes(data.size)}`] };
  }
  const title = data.title || `${SERVICES[kind]} #${index}`;
  switch (kind) {
    case 'openai':
      return { title, lines: [data.apiEndpoint, data.openAIModel || t('Default')] };
    case 'claude':
      return { title, lines: [data.apiEndpoint, data.claudeModel || t('Default')] };
    case 'cohere':
      return { title, lines: [data.cohereModel || t('Default')] };
  }
}
