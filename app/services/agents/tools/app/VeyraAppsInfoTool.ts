/*
 * Lists the mini-apps from the app's own table for the model, one per line below a fixed heading.
 * It takes no parameters and asks no service.
 */
import { t } from '../../../../i18n/translation.ts';
import { VEYRA_APPS } from '../../../../models/apps/VEYRA_APPS.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { report } from './report.ts';

const HEADING =
  'Veyra searches within herself and finds the following information about all mini-apps she has access to. Each mini-app contains a feature which you can turn on/off for Veyra the AI assistant.';

export class VeyraAppsInfoTool extends Tool {
  protected readonly errorPrefix = 'VeyraAppsInfoTool';

  protected async run({ progress }: ToolStep): Promise<ToolResult> {
    progress(t('Obtaining details of all mini-apps in Veyra...'));
    // A line joins name and tagline, as in "Create Character - Write a character of your own".
    return {
      output: report(
        HEADING,
        VEYRA_APPS.map(({ name, tagline }) => `${name} - ${tagline}`),
      ),
    };
  }
}
