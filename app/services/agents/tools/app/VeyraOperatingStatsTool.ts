/*
 * Gathers sizes and counts from the file system, the database and the task list, and formats them
 * as a report for the model. It only reads, and takes no parameters.
 */
import { MODEL_LOCAL_FILE_PATH_BASE } from '../../../../config/folders.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Database } from '../../../database/Database.ts';
import { UserService } from '../../../settings/UserService.ts';
import { TaskMgrService } from '../../../tasks/TaskMgrService.ts';
import { getFolderSize } from '../../../utils/files.ts';
import { formatBytes } from '../../../utils/numbers.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { report } from './report.ts';

const HEADING = 'Veyra is operating nominally. She looks within herself and finds the following statuses:';

export class VeyraOperatingStatsTool extends Tool {
  protected readonly errorPrefix = 'VeyraOperatingStatsTool';

  protected async run({ progress }: ToolStep): Promise<ToolResult> {
    progress(t('Obtaining operating status...'));
    const database = await Database.getInstance();
    // The values are awaited one after another in the order of the lines. If one of them fails,
    // the whole report fails with it. Sizes are formatted in English whatever the user's language,
    // because the model reads them.
    const lines = [
      `- Cache size: ${formatBytes(await UserService.calculateCacheSize(), 'en')}`,
      `- Model folder size: ${formatBytes(await getFolderSize(MODEL_LOCAL_FILE_PATH_BASE), 'en')}`,
      `- Number of chats: ${await database.getNumberOfChatHistoryMessages()}`,
      `- Number of memories: ${await database.MEMORY.countMemories()}`,
      `- Number of queued tasks: ${(await TaskMgrService.getPendingTasks()).length}`,
    ];
    return { output: report(HEADING, lines) };
  }
}
