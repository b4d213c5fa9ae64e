/*
 * Writes one text from the parameters into long-term memory, tied to the character and session of
 * the chat. Its output is empty, so the next step gets no text from it.
 */
import { t } from '../../../../i18n/translation.ts';
import { LONG_TERM_MEMORY_APP } from '../../../../models/apps/VEYRA_APPS.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { remember } from '../../../memory/remember.ts';
import { truncate } from '../../../utils/text.ts';
import { Tool, type ToolStep } from '../Tool.ts';
import { requireApp } from './requireApp.ts';

const SHOWN = 100;
const NOT_INSTALLED =
  'Long Term Memory not found. Please make sure the Long Term Memory mini-app is installed correctly.';

export class LTMRememberTool extends Tool {
  protected readonly errorPrefix = 'LTMRememberTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    await requireApp(LONG_TERM_MEMORY_APP, 'Error executing agent:LTMRememberTool', NOT_INSTALLED);
    const memory = this.requireText(parameters.memory, "the 'memory' parameter");
    // Only the progress message is shortened; the stored text stays whole.
    progress(t('Storing memory: {{text}}', { text: truncate(memory, SHOWN) }));
    // Read once, so that both ends of the memory's time span are the same moment.
    const now = Date.now();
    // Text and summary are the same here, and both are marked as still without embeddings.
    await remember({
      id: 0,
      characterId: context.characterId,
      sessionId: context.sessionId,
      frequency: 1,
      knowledgeGraphJSON: null,
      minTimestamp: now,
      maxTimestamp: now,
      rawText: memory,
      summary: memory,
      rawTextEmbeddingsCreated: false,
      summaryEmbeddingsCreated: false,
    });
    progress(t('Finished storing memory.'));
    return { output: '' };
  }
}
