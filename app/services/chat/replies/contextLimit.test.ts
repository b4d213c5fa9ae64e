/*
 * Runs `shareThatFits` on refusals as servers word them. A share below 1 means both sizes were
 * found, 1 means the request is too long by an unknown amount, and undefined means that it was
 * refused for another reason.
 */
import { expect, test } from 'vitest';
import { shareThatFits } from './contextLimit.ts';

// The two largest numbers of four to seven digits decide. In "199000 + 8192 > 200000" these are
// 200000 and 199000, so the share is 199000 / 200000 = 0.995. A single number, like 4096, gives 1.
test.each<[refusal: string, share: number | undefined]>([
  ['maximum context length is 8000 tokens. However, you requested 10000 tokens (6000 in the messages, 4000 …)', 0.8],
  ['the request exceeds the available context size (4096 tokens), try increasing it', 1],
  ['"type":"exceed_context_size_error","n_prompt_tokens":8192,"n_ctx":4096', 0.5],
  ['prompt is too long: 250000 tokens > 200000 maximum', 0.8],
  ['input length and `max_tokens` exceed context limit: 199000 + 8192 > 200000', 0.995],
  ['The input token count (1250000) exceeds the maximum number of tokens allowed (1000000).', 0.8],
  ["This model's maximum prompt length is 4000 but the request contains 5000 tokens.", 0.8],
  ['Please reduce the length of the messages or completion.', 1],
  ['too many tokens: the prompt is longer than the limit', 1],
  ['Input validation error: `inputs` tokens + `max_new_tokens` must be <= 4097', 1],
  ['413 Request Entity Too Large', 1],
  ['Request too large for gpt-4 on tokens per min (TPM): Limit 10000, Requested 12500.', 0.8],
  ['Rate limit reached on tokens per min (TPM): Limit 10000, Used 9000, Requested 2000. Try again in 6s.', undefined],
  ["This request would exceed your organization's rate limit of 40,000 input tokens per minute", undefined],
  ['You exceeded your current quota, please check your plan and billing details.', undefined],
  ['Incorrect API key provided', undefined],
])('%s', (refusal, share) => {
  expect(shareThatFits(refusal)).toBe(share);
});
