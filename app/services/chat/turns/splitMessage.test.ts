import { expect, test } from 'vitest';
import { EXAONE_PROMPT } from '../../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../../models/User.ts';
import { parseStreamingFlatJSON } from './parseStreamingFlatJSON.ts';
import { type MessageParts, type SplitOptions, splitMessage, startsWithThinking } from './splitMessage.ts';

const record = (entries: Record<string, string>) => new Map(Object.entries(entries));

test.each<[message: string, parts: Partial<MessageParts>, options?: SplitOptions]>([
  ['Just a reply, with a < b.', { text: 'Just a reply, with a < b.', reasoning: '' }],
  ['<think>pl', { text: '', reasoning: 'pl', isReasoningDone: false }],
  ['<think> plan\n</think>Done', { text: 'Done', reasoning: 'plan', isReasoningDone: true }],
  ['<think></think>The answer', { text: 'The answer', reasoning: '' }],
  ['plan</think>Done', { text: 'plan</think>Done', reasoning: '' }],
  ['[THINK]plan[/THINK]Done', { text: 'Done', reasoning: 'plan', isReasoningDone: true }],
  ['<|channel|>analysis<|message|>Hm', { text: '', reasoning: 'Analysis: Hm', isReasoningDone: false }],
  [
    '<|channel|>analysis<|message|>Hm<|end|><|start|>assistant<|channel|>commentary<|message|>So<|end|><|channel|>final<|message|>Yes',
    { text: 'Yes', reasoning: 'Analysis: Hm\n\nCommentary: So', isReasoningDone: true },
  ],
  [
    'plan</thought>Done',
    { text: 'Done', reasoning: 'plan</thought>', isReasoningDone: true },
    { startsWithThinking: true },
  ],
  ['plan', { text: '', reasoning: 'plan', isReasoningDone: false }, { startsWithThinking: true }],
  ['Wait.\n<tool_call>{"name": "sea', { text: 'Wait.', toolCall: '{"name": "sea' }],
  ['Wait. <tool_call>{}</tool_call> Now.', { text: 'Wait.  Now.', toolCall: '{}' }],
  [
    'Look <stable_diffusion_prompt>a cat</stable_diffusion_prompt>',
    { text: 'Look', imagePrompt: 'a cat', toolCall: null },
  ],
  ['Hi<status>', { text: 'Hi', status: null }],
  [
    '<think>plan</think>Done<status>{"mood":"happy","hp":10}</status>',
    { text: 'Done', reasoning: 'plan', status: record({ mood: 'happy', hp: '10' }) },
  ],
  ['Done<stat', { text: 'Done' }, { isGrowing: true }],
  ['<think>plan</thi', { text: '', reasoning: 'plan' }, { isGrowing: true }],
  ['1 < 2 and [', { text: '1 < 2 and ' }, { isGrowing: true }],
  ['Done<stat', { text: 'Done<stat' }],
  ['What does <think> do?', { text: 'What does <think> do?', reasoning: '' }, { isMine: true }],
  ['The tag <think> marks reasoning.', { text: 'The tag <think> marks reasoning.', reasoning: '' }],
  ['Sure. <think> So the', { text: 'Sure.', reasoning: 'So the' }],
  ['Write `<think>` first', { text: 'Write `<think>` first', reasoning: '' }],
  [
    '<think>So</think>```\n<tool_call>{}</tool_call>\n```\n<tool_call>{"name"',
    { text: '```\n<tool_call>{}</tool_call>\n```', reasoning: 'So', toolCall: '{"name"' },
  ],
])('%s', (message, parts, options) => {
  expect(splitMessage(message, options)).toMatchObject(parts);
});

test.each<[text: string, entries: Record<string, string>]>([
  ['{"mo', { mo: '' }],
  ['{"mood"', { mood: '' }],
  ['{"mood": "hap', { mood: 'hap' }],
  ['{"mood": "happy", "hp": 1', { mood: 'happy', hp: '1' }],
  ['{"mood": "happy", "hp": 10}', { mood: 'happy', hp: '10' }],
  ['{"a": {"b": [1, 2], "x": "}"}, "c": 3 }', { a: '{"b": [1, 2], "x": "}"}', c: '3' }],
  ['{"say": "\\"Hi\\"\\nthere", "say2": null}', { say: '"Hi"\nthere', say2: 'null' }],
  ['nothing', {}],
])('the record %s', (text, entries) => {
  expect([...parseStreamingFlatJSON(text)]).toEqual(Object.entries(entries));
});

test('only a model on this device begins in the thought that its format opens', () => {
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, promptSettings: EXAONE_PROMPT };
  expect(startsWithThinking('Hello', true, engine)).toBe(true);
  expect(startsWithThinking('Hello', true, { ...engine, type: 'veyra-cloud' })).toBe(false);
});
