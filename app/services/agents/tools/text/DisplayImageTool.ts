import { t } from '../../../../i18n/translation.ts';
import type { ToolResult } from '../../../chat/context/contextSources.ts';
import { copyChatImage } from '../../../chat/session/chatImages.ts';
import { requirePicture } from '../../../utils/pickedImages.ts';
import { truncate } from '../../../utils/text.ts';
import { Tool, type ToolStep } from '../Tool.ts';

const SHOWN = 100;

export class DisplayImageTool extends Tool {
  protected readonly errorPrefix = 'DisplayImageTool';

  protected async run({ parameters, progress }: ToolStep): Promise<ToolResult> {
    const imagePath = this.requireText(parameters.imagePath, "a 'imagePath' parameter");
    progress(t('Displaying image from path: {{path}}', { path: truncate(imagePath, SHOWN) }));
    const path = imagePath.replace('file://', '').trim();
    await requirePicture(path);
    const imgPath = await copyChatImage(path);
    progress(t('Finished displaying image.'));
    return { output: '', imgPath };
  }
}
