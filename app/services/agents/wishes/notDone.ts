import { t } from '../../../i18n/translation.ts';
import type { InterimResult } from '../../chat/context/contextSources.ts';
import { translateError } from '../../utils/alerts.ts';
import type { ITool } from '../tools/ITool.ts';
import { isDeed } from '../tools/TOOLS.ts';

export function undoneCard({ name, icon }: Pick<ITool, 'name' | 'icon'>, error?: unknown): InterimResult {
  const note = error === undefined ? undefined : translateError(error);
  return { title: t(name), snippet: t("It wasn't done."), note, icon };
}

/** Tells the user what wasn't set, written or sent, whatever the model claims. Null for other tools. */
export const notDone = (tool: ITool, error?: unknown): InterimResult[] | null =>
  isDeed(tool.toolId) ? [undoneCard(tool, error)] : null;
