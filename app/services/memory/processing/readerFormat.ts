import type { PromptSettings } from '../../../models/promptFormats.ts';
import { DEFAULT_PERSONA } from '../../../models/User.ts';
import { formatPromptSettings } from '../../chat/prompts/promptSettings.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** System prompt for summaries and graphs. */
export const READER =
  'You are a highly intelligent assistant who can understand and summarise conversations. You are also an expert knowledge graph constructor, capturing intricate details of relationships between entities.';

/** The format without {{instruction}}, which would tell the model to play a character. */
export async function readerFormat(format: PromptSettings): Promise<PromptSettings> {
  const [setUp] = await UserSettingsService.getInferenceSettings();
  const withoutInstruction = Object.fromEntries(
    Object.entries(format).map(([name, text]) => [
      name,
      typeof text === 'string' ? text.replace(/\{\{instruction\}\}/gi, '') : text,
    ]),
  ) as unknown as PromptSettings;
  return formatPromptSettings(withoutInstruction, setUp?.persona ?? DEFAULT_PERSONA, 'assistant', 'assistant');
}

/** Completes the format of the memory's own model with parts of another one. */
export function completeFormat(own: PromptSettings | undefined, other: PromptSettings): PromptSettings {
  const given = Object.entries(own ?? {}).filter(([, piece]) => piece !== null && piece !== undefined);
  return { ...other, ...Object.fromEntries(given) };
}
