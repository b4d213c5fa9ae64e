import { t } from '../../../i18n/translation.ts';
import type { InterimResult } from '../../chat/context/contextSources.ts';
import { translateError } from '../../utils/alerts.ts';
import type { ITool } from '../tools/ITool.ts';
import { isDeed } from '../tools/TOOLS.ts';

/** Tells the user what wasn't set, written or sent, whatever the model claims. Null for other tools. */
export function notDone({ toolId, name, icon }: ITool, error?: unknown): InterimResult[] | null {
  if (!isDeed(toolId)) return null;
  const note = error === undefined ? undefined : translateError(error);
  return [{ title: t(name), snippet: t("It wasn't done."), note, icon }];
}
