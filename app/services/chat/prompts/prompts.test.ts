/*
 * Checks how chat texts are laid out for models: placeholders, start prompts, what a server gets,
 * and which format a model file is given. Most expected values are exact strings, so each line
 * break and each mark counts. The cases build on the app's own format constants, and a change to
 * one of those can change an expected prompt here.
 */
import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { Character, CharacterCardData } from '../../../models/characters/Character.ts';
import {
  CHATML_PROMPT,
  CLOUD_PROMPT_SETTINGS,
  DEFAULT_PROMPT_SETTINGS,
  GEMMA_PROMPT,
  HARMONY_PROMPT,
  LLAMA3_PROMPT,
  MISTRAL_INSTRUCT_PROMPT,
  PHI_PROMPT,
  PROMPT_FORMATS,
  type PromptSettings,
} from '../../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import type { ChatHistoryTurn } from '../ChatService.ts';
import { findPromptFormat, getBestPromptFormatFromName } from './bestPromptFormat.ts';
import { replacePromptPlaceholders } from './placeholders.ts';
import { formatPromptSettings } from './promptSettings.ts';
import { buildCharacterDescription, buildCloudSystemPrompt, formatRequest } from './promptTexts.ts';
import { formatPromptWithChatHistory } from './startPrompt.ts';

const ANN = { name: 'Ann', desc: '', profileImg: null };

/**
 * `data` is spread last, so it wins over the empty first_mes. The copies leave the shared VEYRA as
 * it is.
 */
function characterWith(data: Partial<CharacterCardData>): Character {
  return { ...VEYRA, charCard: { ...VEYRA.charCard, data: { ...VEYRA.charCard.data, first_mes: '', ...data } } };
}

test('placeholders take names as they are, in any letter case', () => {
  // As a replacement string, "$&" would insert the matched placeholder; the replacer functions
  // keep it as text. In the description {{user}} stays, because names were filled in before it,
  // while {{char}} comes later and becomes "Max".
  const persona = { ...ANN, name: '$& Ann', desc: '{{user}} likes {{char}}' };
  expect(replacePromptPlaceholders('{{USER}}: {{user_desc}}', persona, 'Max', 'preset')).toBe(
    '$& Ann: {{user}} likes Max',
  );
  // In a roleplay {{char}} becomes "assistant", but the instruction still names Max.
  expect(replacePromptPlaceholders('{{char}}. {{instruction}}', ANN, 'Max', 'roleplay')).toBe(
    'assistant. The User is Ann. You are roleplaying with the User. You are Max. Embody the character and personality completely.',
  );
});

test('a format gets the names of the chat', () => {
  const format = formatPromptSettings(DEFAULT_PROMPT_SETTINGS, ANN, 'Max', 'preset');
  expect(format.input_prefix).toBe('\n<|im_start|>Ann\n');
  expect(format.input_suffix).toBe('<|im_end|>\n<|im_start|>Max\n');
  expect(format.sys_prompt_end).toMatch(/You are Max\. .*<\|im_end\|>$/);
  expect(format.context_prefix).toBe(DEFAULT_PROMPT_SETTINGS.context_prefix);
});

/**
 * Both tokens in sys_prompt_start make this count as Harmony. With an empty sys_prompt_end, the
 * "<|end|>" after the system text can come only from the input prefix.
 */
const BARE_HARMONY = { ...HARMONY_PROMPT, sys_prompt_start: '<|start|>system<|message|>', sys_prompt_end: '' };
/**
 * Every text ends with an empty stop string, so none is ever added between turns.
 */
const WITHOUT_STOP = { ...CHATML_PROMPT, antiprompt: '', input_suffix: '\nBot: ', input_prefix: '\nYou: ' };
const HELLO: ChatHistoryTurn[] = [
  { fromUser: true, message: 'Hi' },
  { fromUser: false, message: 'Hello' },
];

// In the greeting case the system prompt ends with "<|im_end|>" and the suffix begins with it: the
// doubled mark must shrink to one. With earlier turns, the suffix after "Hi" already opens the
// reply, so it isn't added again before "Hello". With nothing at all, only the closing stop string
// is left.
test.each<[name: string, format: PromptSettings, system: string, greeting: string, ChatHistoryTurn[], string]>([
  [
    'a greeting',
    { ...CHATML_PROMPT, sys_prompt_end: '<|im_end|>' },
    'S',
    'G',
    [],
    '<|im_start|>system\nS<|im_end|>\n<|im_start|>assistant\nG<|im_end|>',
  ],
  ['nothing at all', CHATML_PROMPT, '', '', [], '<|im_end|>'],
  [
    'earlier turns',
    CHATML_PROMPT,
    '',
    '',
    HELLO,
    '<|im_end|>\n<|im_start|>user\nHi<|im_end|>\n<|im_start|>assistant\nHello<|im_end|>',
  ],
  ['a format without stop string', WITHOUT_STOP, '', 'G', HELLO, '\nBot: G\nYou: Hi\nBot: Hello'],
  [
    'Harmony, which marks each text',
    BARE_HARMONY,
    'S',
    '',
    HELLO,
    '<|start|>system<|message|>S<|end|>\n<|start|>user<|message|>Hi<|end|>\n<|start|>assistant<|message|>Hello',
  ],
])('the start prompt of %s', (_name, format, system, greeting, history, prompt) => {
  // An empty greeting is not null, so the card's first_mes doesn't take its place.
  expect(formatPromptWithChatHistory(system, format, history, characterWith({}), greeting)).toBe(prompt);
});

test('a server gets no marks of local models, but what the user wrote into a format', () => {
  const settings = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai' as const, persona: ANN };
  const max = { ...characterWith({ name: 'Max' }), type: 'preset' as const };
  for (const builtIn of PROMPT_FORMATS) {
    // The renamed copy still counts as like a built-in format, since names aren't compared there,
    // and gets the instruction appended. The one with another stop string doesn't: its own texts
    // are used, stripped of marks. Both ways must give the same kind of prompt.
    for (const promptSettings of [builtIn, { ...builtIn, name: 'Copy' }, { ...builtIn, antiprompt: 'END' }]) {
      const engine = { ...settings, promptSettings };
      // No "<" or "[" may follow the instruction's beginning, so a mark that was left over fails
      // here.
      expect(buildCloudSystemPrompt('S.', engine, max)).toMatch(/S\.\s*The User is Ann\. [^<[]*$/);
      // Marks are taken out of the format only; the "<b>" in the request itself stays.
      expect(formatRequest(engine, 'Write <b>.')).toBe('Write <b>.');
    }
  }
  // "<start_of_turn>system" goes as a whole, role name included, but its line break stays.
  // "<{{char}}>", "[Note]" and "Model:" look like marks or roles and are the user's words.
  const own = {
    ...GEMMA_PROMPT,
    sys_prompt_start: '<start_of_turn>system\n<{{char}}>[Note] Model: ',
    input_prefix: '<end_of_turn>\n<start_of_turn>user\nIn verse: ',
  };
  const engine = { ...settings, promptSettings: own };
  expect(buildCloudSystemPrompt('S', engine, max)).toMatch(/^\n<Max>\[Note\] Model: S\n\nThe/);
  // Two marks are removed from the prefix and both line breaks remain. The suffix has no words, so
  // nothing follows "Rain".
  expect(formatRequest(engine, 'Rain')).toBe('\n\nIn verse: Rain');
  expect(formatRequest({ ...engine, type: 'local' }, 'Rain')).toContain('user\nIn verse: Rain<end_of_turn>');
});

test('a scene passed in takes the place of the scenario', () => {
  // The empty personality must not leave a gap between description and scene.
  const { charCard } = characterWith({ description: 'D', personality: '', scenario: 'S' });
  expect(buildCharacterDescription(charCard)).toBe('D\n\nS');
  expect(buildCharacterDescription(charCard, 'T')).toBe('D\n\nT');
  expect(buildCharacterDescription(charCard, 'T', false)).toBe('D');
});

// "dolphin" has "phi" inside a word and must not match. In the last path "%3A" has to be decoded
// to ":" first, or the letter "A" would stand right before "Phi".
test.each([
  ['Qwen3-4B-Q4_K_M.gguf', CHATML_PROMPT],
  ['gemma-3-1b-it.gguf', GEMMA_PROMPT],
  ['gpt-oss-20b.gguf', HARMONY_PROMPT],
  ['DeepSeek-R1-Distill-Llama-8B.gguf', LLAMA3_PROMPT],
  ['Ministral-8B.gguf', MISTRAL_INSTRUCT_PROMPT],
  ['tiny-chat.gguf', undefined],
  ['dolphin-2.gguf', undefined],
  ['content://disk/models%3APhi3.gguf', PHI_PROMPT],
])('%s names its format', (name, format) => {
  expect(getBestPromptFormatFromName(name)).toBe(format);
});

const MISTRAL = "{{ bos_token }}{% for m in messages %}{{ '[INST]' + m + '[/INST]' }}{{ m + '</s>' }}{% endfor %}";
const CHATML = "{% for m in messages %}{{'<|im_start|>' + m.role + '\n' + m.content + '<|im_end|>\n'}}{% endfor %}";
/**
 * The changed sys_prompt_end makes this the user's own format. It still fits a ChatML template,
 * because only the marks of prefix, suffix and stop string are compared.
 */
const MINE = { ...CHATML_PROMPT, name: 'Mine', sys_prompt_end: '<|im_end|>' };

// The template outweighs the name: "dolphin-phi" alone would give the Phi format, "mistral" the
// ChatML one. A template without known marks leaves the choice to the name, and if that says
// nothing either, the current format stays.
test.each<[file: string, template: string, current: PromptSettings, format: PromptSettings]>([
  ['dolphin-phi.gguf', CHATML, LLAMA3_PROMPT, CHATML_PROMPT],
  ['Llama.gguf', CHATML, MINE, MINE],
  ['Qwen.gguf', CHATML, DEFAULT_PROMPT_SETTINGS, CHATML_PROMPT],
  ['mistral.gguf', MISTRAL, CLOUD_PROMPT_SETTINGS, MISTRAL_INSTRUCT_PROMPT],
  ['a.gguf', CHATML, CLOUD_PROMPT_SETTINGS, CHATML_PROMPT],
  ['gemma.gguf', '{{ unknown }}', MINE, GEMMA_PROMPT],
  ['other.gguf', '', MINE, MINE],
])('%s is laid out as it says itself: %s', async (file, template, current, format) => {
  // The file ending matters: for .pte and .litertlm no template is asked for.
  vi.spyOn(phone.LlamaCpp, 'chatTemplateOf').mockResolvedValueOnce(template);
  expect(await findPromptFormat(file, file, current)).toBe(format);
});
