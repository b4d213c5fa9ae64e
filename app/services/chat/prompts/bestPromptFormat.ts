import { phone } from '../../../../phone/ports/phone.ts';
import {
  CHATML_PROMPT,
  EXAONE_PROMPT,
  GEMMA_PROMPT,
  HARMONY_PROMPT,
  LLAMA3_PROMPT,
  MISTRAL_INSTRUCT_PROMPT,
  PHI_PROMPT,
  PROMPT_FORMATS,
  type PromptSettings,
} from '../../../models/promptFormats.ts';
import { isSameFile } from '../../engines/modelFiles.ts';
import { messageOf } from '../../utils/errors.ts';
import { tryDecodeURIComponent } from '../../utils/text.ts';
import { getMyPromptSettingPresets } from './myPromptFormats.ts';
import { MARK } from './promptSettings.ts';
import { isBuiltIn } from './promptTexts.ts';

/** The first match counts. */
const FORMAT_BY_NAME: [part: string, format: PromptSettings][] = [
  ['llama', LLAMA3_PROMPT],
  ['l3', LLAMA3_PROMPT],
  ['phi', PHI_PROMPT],
  ['gemma', GEMMA_PROMPT],
  ['mistral', CHATML_PROMPT],
  ['gpt-oss', HARMONY_PROMPT],
  ['exaone', EXAONE_PROMPT],
  ['qwen', CHATML_PROMPT],
  ['ministral', MISTRAL_INSTRUCT_PROMPT],
];

/** For a model's file name or path. A name counts only at the start of a word: "dolphin" isn't "phi". */
export function getBestPromptFormatFromName(name: string): PromptSettings | undefined {
  const known = tryDecodeURIComponent(name);
  return FORMAT_BY_NAME.find(([part]) => new RegExp(`(?<!\\p{L})${part}`, 'iu').test(known))?.[1];
}

/**
 * The format that the user has attached to the model, else the one that fits the chat template in its file, else the one
 * for its name, else the current one. A format of the user's own is kept if it fits the template.
 */
export async function findPromptFormat(path: string, name: string, current: PromptSettings): Promise<PromptSettings> {
  const formats = await getMyPromptSettingPresets();
  const attached = formats.findLast(({ attach_to_model_path: model }) => model && isSameFile(model, path));
  if (attached) return attached;
  const template = /\.(pte|litertlm)$/i.test(path)
    ? ''
    : await phone.LlamaCpp.chatTemplateOf(path).catch((error) => {
        console.warn('The chat template was not read:', messageOf(error));
        return '';
      });
  // One that is attached to another model stays with it.
  const own = isBuiltIn(current) || current.attach_to_model_path ? [] : [current];
  const fitting = [...own, ...PROMPT_FORMATS].find((format) => fitsTemplate(format, template));
  return fitting ?? getBestPromptFormatFromName(name) ?? current;
}

function fitsTemplate({ input_prefix, input_suffix, antiprompt }: PromptSettings, template: string): boolean {
  const turnMarks = (input_prefix + input_suffix).match(MARK) ?? [];
  const marks = [...turnMarks, ...(antiprompt.match(MARK) ?? [])];
  return turnMarks.length > 0 && marks.every((mark) => template.includes(mark));
}
