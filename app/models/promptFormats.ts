/** How a model's prompts are formatted. */
export interface PromptSettings {
  name: string;
  description: string;
  /**
   * Opens the system turn. Its text follows directly, so a line break that the format wants after
   * the role has to be part of this string.
   */
  sys_prompt_start: string;
  /**
   * Holds the "{{instruction}}" placeholder in all formats below. A new format needs it here too,
   * or the instruction has no place in the prompt.
   */
  sys_prompt_end: string;
  /** The stop string: ends each turn, and the reply when the model writes it. */
  antiprompt: string;
  /**
   * Opens the user's turn. Where sys_prompt_end leaves the system turn open, as with Gemma,
   * Harmony and EXAONE, this string begins with the closing token. Change the two together, or
   * that token is missing or doubled.
   */
  input_prefix: string;
  /**
   * Follows the user's text. It usually ends with the opening of the reply's turn, so that the
   * model goes on with the answer itself.
   */
  input_suffix: string;
  /**
   * Opens a block of added context. Formats that have no role for it use just a blank line.
   */
  context_prefix: string;
  /**
   * Null in all formats below.
   */
  attach_to_model_path: string | null;
  /** The chat has no system prompt. */
  disable_system_prompt?: boolean;
}

/**
 * The numbers are written out, so inserting or moving a member doesn't change the others. Odd
 * values are roleplays, and values from 2 on are custom ones.
 */
export enum ChatType {
  PRESET_CHARACTER = 0,
  PRESET_ROLEPLAY = 1,
  CUSTOM_CHARACTER = 2,
  CUSTOM_ROLEPLAY = 3,
}

/**
 * The user's text "Hi" becomes "\n<|im_start|>user\nHi<|im_end|>\n<|im_start|>assistant\n". The
 * line break at the start of input_prefix is needed because sys_prompt_end stops right after its
 * end token.
 */
export const CHATML_PROMPT: PromptSettings = {
  name: 'ChatML',
  description: 'OpenAI ChatML prompt format',
  sys_prompt_start: '<|im_start|>system\n',
  sys_prompt_end: '\n\n{{instruction}}<|im_end|>',
  antiprompt: '<|im_end|>',
  input_prefix: '\n<|im_start|>user\n',
  input_suffix: '<|im_end|>\n<|im_start|>assistant\n',
  context_prefix: '\n<|im_start|>context\n',
  attach_to_model_path: null,
};

/**
 * Differs from CHATML_PROMPT only in the roles of the two speakers. With the names Ann and Bo, the
 * turns open with "<|im_start|>Ann" and "<|im_start|>Bo". The placeholders must be filled in
 * before the model gets the prompt, or it reads them as names.
 */
export const DEFAULT_PROMPT_SETTINGS: PromptSettings = {
  name: 'ChatML (Veyra)',
  description: 'This is the default prompt format for all Veyra models.',
  sys_prompt_start: '<|im_start|>system\n',
  sys_prompt_end: '\n\n{{instruction}}<|im_end|>',
  antiprompt: '<|im_end|>',
  input_prefix: '\n<|im_start|>{{user}}\n',
  input_suffix: '<|im_end|>\n<|im_start|>{{char}}\n',
  context_prefix: '\n<|im_start|>context\n',
  attach_to_model_path: null,
};

/**
 * Turns follow each other without a line break: the end token is directly followed by the next
 * header, and the blank line comes after the header instead.
 */
export const LLAMA3_PROMPT: PromptSettings = {
  name: 'Llama3',
  description: 'Meta Llama3 prompt format',
  sys_prompt_start: '<|start_header_id|>system<|end_header_id|>\n\n',
  sys_prompt_end: '\n\n{{instruction}}<|eot_id|>',
  antiprompt: '<|eot_id|>',
  input_prefix: '<|start_header_id|>user<|end_header_id|>\n\n',
  input_suffix: '<|eot_id|><|start_header_id|>assistant<|end_header_id|>\n\n',
  context_prefix: '<|start_header_id|>context<|end_header_id|>\n\n',
  attach_to_model_path: null,
};

/**
 * Only the two speakers' headers take names; the headers of system and context keep their fixed
 * roles.
 */
export const LLAMA3_VEYRA_PROMPT: PromptSettings = {
  name: 'Llama3 (Veyra)',
  description: 'Meta Llama3 prompt format with user and assistant replaced by your character names',
  sys_prompt_start: '<|start_header_id|>system<|end_header_id|>\n\n',
  sys_prompt_end: '\n\n{{instruction}}',
  antiprompt: '<|eot_id|>',
  input_prefix: '<|start_header_id|>{{user}}<|end_header_id|>\n\n',
  input_suffix: '<|eot_id|><|start_header_id|>{{char}}<|end_header_id|>\n\n',
  context_prefix: '<|start_header_id|>context<|end_header_id|>\n\n',
  attach_to_model_path: null,
};

/**
 * Added context has no role of its own here. It goes in as a user's turn that starts with
 * "Context:".
 */
export const PHI_PROMPT: PromptSettings = {
  name: 'Phi',
  description: 'Meta Phi prompt format',
  sys_prompt_start: '<|system|>\n',
  sys_prompt_end: '\n\n{{instruction}}<|end|>',
  antiprompt: '<|end|>',
  input_prefix: '\n<|user|>\n',
  input_suffix: '<|end|>\n<|assistant|>\n',
  context_prefix: '\n<|user|>Context: \n',
  attach_to_model_path: null,
};

/**
 * The "</s>" at the start of input_prefix and input_suffix closes whatever turn came before, so
 * sys_prompt_end has no end token.
 */
export const OPENELM_PROMPT: PromptSettings = {
  name: 'OpenELM',
  description: 'Apple OpenELM prompt format',
  sys_prompt_start: '<|system|>\n',
  sys_prompt_end: '\n\n{{instruction}}',
  antiprompt: '\n\n',
  input_prefix: '</s>\n<|user|>\n',
  input_suffix: '</s>\n<|assistant|>\n',
  context_prefix: '\n\n',
  attach_to_model_path: null,
};

/**
 * sys_prompt_end leaves the system turn open. The "<end_of_turn>" at the start of input_prefix or
 * context_prefix closes it, whichever comes next. The replying role is called "model", not
 * "assistant".
 */
export const GEMMA_PROMPT: PromptSettings = {
  name: 'Gemma',
  description: 'Gemma family models prompt format',
  sys_prompt_start: '<start_of_turn>system\n',
  sys_prompt_end: '\n\n{{instruction}}',
  antiprompt: '<end_of_turn>',
  input_prefix: '<end_of_turn>\n<start_of_turn>user\n',
  input_suffix: '<end_of_turn>\n<start_of_turn>model\n',
  context_prefix: '<end_of_turn>\n<start_of_turn>context\n',
  attach_to_model_path: null,
};

/**
 * A user's turn has no end token and simply runs up to the "<|assistant|>" line; the system prompt
 * is closed with the same token that serves as stop string.
 */
export const OLMOE_PROMPT: PromptSettings = {
  name: 'OLMoE',
  description: 'OLMoE prompt format',
  sys_prompt_start: '<|system|>\n',
  sys_prompt_end: '\n\n{{instruction}}<|endoftext|>',
  antiprompt: '<|endoftext|>',
  input_prefix: '\n<|user|>\n',
  input_suffix: '\n<|assistant|>\n',
  context_prefix: '\n\n',
  attach_to_model_path: null,
};

/** Its tokens are written with a full-width bar (U+FF5C) and a low block (U+2581). */
export const DEEPSEEK_R1_PROMPT: PromptSettings = {
  name: 'Deepseek R1',
  description: 'Deepseek R1 prompt format',
  sys_prompt_start: '',
  sys_prompt_end: '\n\n{{instruction}}',
  antiprompt: '<｜end▁of▁sentence｜>',
  input_prefix: '<｜User｜>',
  input_suffix: '<｜Assistant｜>',
  context_prefix: '\n\n',
  attach_to_model_path: null,
};

export const MISTRAL_INSTRUCT_PROMPT: PromptSettings = {
  name: 'Mistral Instruct',
  description: 'Mistral Instruct prompt format',
  sys_prompt_start: '[INST] ',
  sys_prompt_end: '{{instruction}}\n\n',
  antiprompt: '</s>',
  input_prefix: '[INST] ',
  input_suffix: '[/INST]',
  context_prefix: '\n\n',
  attach_to_model_path: null,
};

/**
 * sys_prompt_start holds a complete system message with fixed text and then opens a developer
 * message, into which the chat's own system prompt goes. That message stays open until the
 * "<|end|>" of input_prefix. input_suffix stops after the role, without "<|message|>", because the
 * model first names the channel it writes to. "{{time}}" has to be filled in as well.
 */
export const HARMONY_PROMPT: PromptSettings = {
  name: 'Harmony (GPT OSS)',
  description: 'Harmony prompt format used by GPT OSS release',
  sys_prompt_start: [
    '<|start|>system<|message|>You are ChatGPT, a large language model trained by OpenAI.',
    'Knowledge cutoff: 2024-06',
    'Current date: {{time}}',
    '',
    'Reasoning: medium',
    '',
    '# Valid channels: analysis, commentary, final. Channel must be included for every message.<|end|>',
    '<|start|>developer<|message|>',
  ].join('\n'),
  sys_prompt_end: '{{instruction}}',
  antiprompt: '<|return|>',
  input_prefix: '<|end|>\n<|start|>user<|message|>',
  input_suffix: '<|end|>\n<|start|>assistant',
  context_prefix: '<|start|>developer<|message|>',
  attach_to_model_path: null,
};

/**
 * input_suffix already opens "<thought>", so the reply begins inside the thoughts. The opening tag
 * is part of the prompt and not of the model's output, which matters to code that separates
 * thoughts from the answer.
 */
export const EXAONE_PROMPT: PromptSettings = {
  name: 'EXAONE',
  description: 'EXAONE family models prompt format',
  sys_prompt_start: '[|system|]',
  sys_prompt_end: '\n\n{{instruction}}',
  antiprompt: '[|endofturn|]',
  input_prefix: '[|endofturn|]\n[|user|]\n',
  input_suffix: '[|endofturn|]\n[|assistant|]<thought>\n',
  context_prefix: '\n\n',
  attach_to_model_path: null,
};

/**
 * With empty turn markers, the texts are passed on without any role tokens; only the instruction's
 * placeholder and the stop string remain.
 */
export const CLOUD_PROMPT_SETTINGS: PromptSettings = {
  name: 'Cloud',
  description:
    'This is the default prompt format for all Cloud models. It is mostly empty because usually the server side will handle the proper prompt format.',
  sys_prompt_start: '',
  sys_prompt_end: '{{instruction}}',
  antiprompt: '<|im_end|>',
  input_prefix: '',
  input_suffix: '',
  context_prefix: '',
  attach_to_model_path: null,
};

/** In the order of the settings. */
export const PROMPT_FORMATS: readonly PromptSettings[] = [
  CHATML_PROMPT,
  DEFAULT_PROMPT_SETTINGS,
  LLAMA3_PROMPT,
  LLAMA3_VEYRA_PROMPT,
  PHI_PROMPT,
  OPENELM_PROMPT,
  GEMMA_PROMPT,
  OLMOE_PROMPT,
  DEEPSEEK_R1_PROMPT,
  MISTRAL_INSTRUCT_PROMPT,
  HARMONY_PROMPT,
  EXAONE_PROMPT,
  CLOUD_PROMPT_SETTINGS,
];
