import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { ReferenceService } from '../../../references/ReferenceService.ts';
import { Tool, type ToolStep } from '../Tool.ts';

export class ExtractTextFromFileTool extends Tool {
  protected readonly errorPrefix = 'ExtractTextFromFileTool';

  protected async run({ parameters, context, progress }: ToolStep): Promise<ToolResult> {
    const fileUri = this.requireText(parameters.fileUri, "the 'fileUri' parameter");
    // Its maker could guess the names of documents, and send them away.
    if (context.agent?.isImported && !fileUri.startsWith('content://')) {
      throw new Error("Imported agents can't read the app's own files.");
    }
    progress(t('Extracting text file: {{name}}', { name: `${fileUri}...` }));
    const output = await ReferenceService.extractTextFromFileUri(fileUri, (part) => {
      if (!context.abortSignal?.aborted)
        progress(t('Extracting text file: {{name}}', { name: `${Math.floor(part * 100)}%` }));
    });
    progress(t('Extract text.'));
    return { output };
  }
}
