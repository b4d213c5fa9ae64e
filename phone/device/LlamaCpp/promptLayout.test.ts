/*
 * Checks layOut against prompts whose right answer can be read off the table. Each case is joined
 * into one prompt, and the expected turn starts come from the lengths of its parts, so no position
 * is counted by hand.
 */
import { expect, it } from 'vitest';
import { layOut, type TurnMarks } from './promptLayout.ts';

const marks = (stopString: string, inputPrefix: string, inputSuffix: string): TurnMarks => ({
  stopString,
  inputPrefix,
  inputSuffix,
});

/** Each prompt is written in its parts: the system text, the turns, and in the last one a "§" where the reply begins. */
it.each([
  [
    'ChatML with a greeting',
    marks('<|im_end|>', '\n<|im_start|>user\n', '<|im_end|>\n<|im_start|>assistant\n'),
    'You are {{char}}, a friend.',
    [
      '<|im_start|>system\nYou are Ann, a friend.<|im_end|>',
      '\n<|im_start|>assistant\nHello!<|im_end|>',
      '\n<|im_start|>user\nHi<|im_end|>\n<|im_start|>assistant\n§Well?<|im_end|>',
    ],
  ],
  [
    'a prefix that closes the turn before',
    marks('<end_of_turn>', '<end_of_turn>\n<start_of_turn>user\n', '<end_of_turn>\n<start_of_turn>model\n'),
    'Be kind.',
    [
      '<start_of_turn>system\nBe kind.<end_of_turn>',
      '\n<start_of_turn>user\nHi<end_of_turn>\n<start_of_turn>model\nHello!<end_of_turn>',
      '\n<start_of_turn>user\nBye<end_of_turn>\n<start_of_turn>model\n§',
    ],
  ],
  [
    'a scene whose lines look like turns',
    marks('\n\n', '\n', '\n'),
    'Ann: a baker\nBen: a sailor',
    ['Ann: a baker\nBen: a sailor', '\n', '\nAnn: Hi', '\n§Ben: Hello'],
  ],
  ['nothing but a system text', marks('</s>', '[INST] ', '[/INST]'), 'Be kind.', ['[INST] Be kind.</s>§']],
])('finds the turns: %s', (_name, format, systemPrompt, parts) => {
  const marked = parts.join('');
  const { turns, reply } = layOut(marked.replace('§', ''), systemPrompt, format);
  // Each part after the first is a turn that starts where the parts before it end. In the scene
  // case the first three parts are 26, 1 and 8 characters long, which gives 26, 27 and 35. The "§"
  // can't shift these, because it stands in the last part, behind its start.
  const starts = parts.slice(1).map((_, index) => parts.slice(0, index + 1).join('').length);
  expect(turns).toEqual(starts);
  expect(reply).toBe(marked.indexOf('§'));
});
