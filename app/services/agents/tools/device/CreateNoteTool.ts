import { phone } from '../../../../../phone/ports/phone.ts';
import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { truncate } from '../../../utils/text.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { textOf } from '../textOf.ts';

/** In characters. */
const LENGTH_OF_NAME = 40;
const NEEDED = "'note_name' and 'note_content' parameters";

export class CreateNoteTool extends Tool {
  protected readonly errorPrefix = 'CreateNoteTool';
  override readonly hasLastingEffect = true;

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const content = this.requireText(parameters.note_content, NEEDED).trim();
    const name = textOf(parameters.note_name).trim() || truncate(content.split('\n')[0] ?? '', LENGTH_OF_NAME);
    progress(t('Creating new note...'));
    const file = await phone.AgentOSIntegrations.createNote(name, content);
    const snippet = t('Saved in your downloads: {{name}}', { name: file });
    progress(t('Created a new note: {{name}}', { name }), [{ title: name, snippet, icon: this.icon }]);
    return { output: '' };
  }
}
