import { expect, test } from 'vitest';
import { endOfRequest, imagePromptOf, withoutResults } from './replyMarks.ts';
import { splitMessage } from './splitMessage.ts';
import { toolCallResult } from './toolCallSubject.ts';

const CALL = '<tool_call>x</tool_call>';

test.each<[name: string, text: string, kept: string | undefined]>([
  ['a request', `Wait. ${CALL} and`, `Wait. ${CALL}`],
  ['one that is still open', 'Wait. <tool_call>x', undefined],
  ['one in a code block', `So:\n\`\`\`xml\n${CALL}\n\`\`\`\nThat's all.`, undefined],
  ['one in a code block that is still open', `So:\n~~~\n${CALL}`, undefined],
  ['one in code within the line', `Write \`${CALL}`, undefined],
  ['one behind code', `\`a\` and\n\`\`\`\n${CALL}\n\`\`\`\n${CALL}`, `\`a\` and\n\`\`\`\n${CALL}\n\`\`\`\n${CALL}`],
  ['one that the model only thinks about', `<think>Shall I ${CALL}?</think>No.`, undefined],
  ['one in a thought that goes on', `[THINK]Shall I ${CALL}`, undefined],
  ['one behind a thought', `<think>${CALL}</think>${CALL}`, `<think>${CALL}</think>${CALL}`],
  ['one in a thought whose beginning is missing', `Shall I ${CALL}?\n</think>No.`, undefined],
  ['one behind such a thought', `Hm.</think>${CALL}`, `Hm.</think>${CALL}`],
  ['one behind code that speaks of thoughts', `In \`<think>\`. ${CALL}`, `In \`<think>\`. ${CALL}`],
  ['one that nobody answers', '<stable_diffusion_prompt>x</stable_diffusion_prompt>', undefined],
])('%s', (_name, text, kept) => {
  const end = endOfRequest(text, 0, ['tool_call']);
  expect(end && text.slice(0, end)).toBe(kept);
});

test.each([
  ['', `${CALL} <tool_call>{"name":"a","result":{}}`, `${CALL} <tool_call>{"name":"a"}`],
  ['<tool_call>{"result":{"title":"Up"}}</tool_call>', ' Done.', ' Done.'],
  ['', '`<tool_call>{"result": 1}</tool_call>`', '`<tool_call>{"result": 1}</tool_call>`'],
  ['Sure.', '<tool_call>{"name":"a","arguments":{"result":1}}', '<tool_call>{"name":"a","arguments":{"result":1}}'],
])('behind "%s" the model writes %s', (earlier, written, kept) => {
  expect(withoutResults(earlier + written, earlier.length)).toBe(earlier + kept);
});

test.each([
  ['', '<tool_call>\u00a0{"name":"a","result":{}}</tool_call>'],
  ['', '<tool_call>{"name":"a <tool_call>","result":{}}</tool_call>'],
  ['', '<tool_call>{"name":"a",<think>b</think>"result":{}}</tool_call>'],
  ['<tool_call>{"name":"a",', '"result":{}}</tool_call>'],
])('behind "%s" nothing looks done because of %s', (earlier, written) => {
  const kept = withoutResults(earlier + written, earlier.length);
  expect(toolCallResult(splitMessage(kept).toolCall ?? '')).toBe(undefined);
});

test('a picture is only made of a description that is meant', () => {
  const prompt = (text: string) => `<stable_diffusion_prompt>${text}</stable_diffusion_prompt>`;
  expect(imagePromptOf(`Write \`${prompt('this')}\`: ${prompt('a boat')}`)).toBe('a boat');
});
