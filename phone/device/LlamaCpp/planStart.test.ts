/*
 * Plans the same chat twice for many question lengths: first without a state, then with the tokens
 * of the first plan as the stored state. Both must give the same text, and the state must cover
 * all of it.
 */
import type { LlamaModel, Token } from 'node-llama-cpp';
import { expect, it } from 'vitest';
import { ModelTokenizer } from './ModelTokenizer.ts';
import { planStart } from './planStart.ts';

/**
 * A token is a place in this list. It is shared by all plans and only grows, so equal pieces keep
 * equal tokens.
 */
const pieces: string[] = [];
/** Each word and each mark is a token. */
const tokenize = (text: string) =>
  (text.match(/<\|\w+\|>| ?\w+|./gs) ?? []).map((piece) => {
    if (!pieces.includes(piece)) pieces.push(piece);
    return pieces.indexOf(piece) as Token;
  });
const detokenize = (tokens: readonly Token[]) => tokens.map((token) => pieces[token]).join('');
const tokenizer = new ModelTokenizer({
  tokenize,
  detokenize,
  isSpecialToken: () => true,
  tokens: { shouldPrependBosToken: false, bos: null },
} as unknown as LlamaModel);

it('a chat that has outgrown the context begins with the same turn, whether a state of it is stored or not', () => {
  const marks = {
    stopString: '<|im_end|>',
    inputPrefix: '\n<|im_start|>user\n',
    inputSuffix: '<|im_end|>\n<|im_start|>assistant\n',
  };
  const systemPrompt = 'Be kind.';
  const plan = (length: number, states: Token[][]) => {
    // By its length, the place differs up to which a turn is compared.
    const question = 'a'.repeat(length);
    const turns = Array.from(
      { length: 9 },
      (_, turn) => `${marks.inputPrefix}${turn} ${question}${marks.inputSuffix}Reply ${turn}${marks.stopString}`,
    );
    // The system part has 7 tokens and each turn 14, as a question is one token at any length. The
    // 133 tokens exceed the room of 100, so turns must be removed.
    const prompt = `<|im_start|>system\n${systemPrompt}${marks.stopString}${turns.join('')}`;
    const stored = states.map((tokens) => ({ file: 'state', tokens }));
    return planStart(tokenizer, { ...marks, prompt, systemPrompt }, 100, stored);
  };
  for (let length = 1; length < 100; length++) {
    const { tokens } = plan(length, []).transcript;
    const { transcript, known } = plan(length, [tokens]);
    expect([length, detokenize(transcript.tokens), known]).toEqual([length, detokenize(tokens), [tokens.length]]);
  }
});
