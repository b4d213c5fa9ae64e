import { phone } from '../../../../../phone/ports/phone.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { Tool, type ToolStep } from '../Tool.ts';

const NEEDED = "'note_name' and 'note_content' parameters";

export class CreateNoteTool extends Tool {
  protected readonly errorPrefix = 'CreateNoteTool';
  protected override readonly hasLastingEffect = true;

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const name = this.requireText(parameters.note_name, NEEDED).trim();
    const content = this.requireText(parameters.note_content, NEEDED).trim();
    progress('Creating new note...');
    await phone.AgentOSIntegrations.createNote(name, content);
    progress(`Created a new note: ${name}`);
    return { output: '' };
  }
}
