import {
  CHATML_PROMPT,
  EXAONE_PROMPT,
  GEMMA_PROMPT,
  HARMONY_PROMPT,
  LLAMA3_PROMPT,
  MISTRAL_INSTRUCT_PROMPT,
  PHI_PROMPT,
  type PromptSettings,
} from '../../../models/promptFormats.ts';

/** The first name found decides. */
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

/** For a model's file name or path. */
export function getBestPromptFormatFromName(name: string): PromptSettings | undefined {
  const known = name.toLowerCase();
  return FORMAT_BY_NAME.find(([part]) => known.includes(part))?.[1];
}
