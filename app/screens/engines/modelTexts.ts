import { t } from '../../i18n/translation.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { modelName, SERVICES, shownPath } from '../../services/engines/engineNames.ts';
import type { LocalModelEntry } from '../../services/engines/localModels.ts';
import type { ModelSheetEntry } from '../../services/engines/modelEntries.ts';
import { isSameFile } from '../../services/engines/modelFiles.ts';
import { formatBytes } from '../../services/utils/numbers.ts';
import { shownAddress } from '../../services/utils/paths.ts';

interface CardTexts {
  title: string;
  lines: string[];
}

export const fileTexts = (path: string): CardTexts => ({
  title: modelName(path),
  lines: [shownPath(path)],
});

const NONE_CHOSEN =
  "For various reasons, you don't have a base model selected. Please select one using the switch button.";

/** `models` are the installed files. */
export function engineTexts(
  { type, modelPath, title, apiModel }: InferenceSettings,
  models: LocalModelEntry[],
): CardTexts {
  if (type === 'local') {
    if (!modelPath) return { title: t('No model selected'), lines: [t(NONE_CHOSEN)] };
    if (models.some(({ path }) => isSameFile(path, modelPath))) return fileTexts(modelPath);
    return {
      ...fileTexts(modelPath),
      lines: [t('This file is missing. Choose another model, or add this one again.')],
    };
  }
  if (type === 'veyra-cloud') return { title: title || 'Veyra Cloud', lines: [modelPath] };
  const service = SERVICES[type];
  return { title: title || service, lines: [apiModel || t(`${service} Default Model`)] };
}

export function entryTexts({ kind, data, index }: ModelSheetEntry): CardTexts {
  if (kind === 'local') {
    return { title: data.name, lines: [shownPath(data.path), `${t('Size:')} ${formatBytes(data.size)}`] };
  }
  const title = data.title || `${SERVICES[kind]} #${index}`;
  switch (kind) {
    case 'openai':
      return { title, lines: [shownAddress(data.apiEndpoint), data.openAIModel || t('Default')] };
    case 'claude':
      return { title, lines: [shownAddress(data.apiEndpoint), data.claudeModel || t('Default')] };
    case 'cohere':
      return { title, lines: [data.cohereModel || t('Default')] };
  }
}
