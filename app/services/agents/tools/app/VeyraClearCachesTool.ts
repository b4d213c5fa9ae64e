/*
 * Clears the app's caches through the user service and answers with a fixed text for the model.
 */
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { UserService } from '../../../settings/UserService.ts';
import { Tool, type ToolStep } from '../Tool.ts';

const DONE =
  'Cleared all caches in Veyra. This should free up space and improve performance. However, the next time you start a new conversation, it may load slowly for the first time.';

export class VeyraClearCachesTool extends Tool {
  protected readonly errorPrefix = 'VeyraClearCachesTool';

  protected async run({ progress }: ToolStep): Promise<ToolResult> {
    progress(t('Clearing caches in Veyra...'));
    // Awaited before the answer, so a failure here throws and the model isn't told that the caches
    // are cleared.
    await UserService.clearCaches();
    return { output: DONE };
  }
}
