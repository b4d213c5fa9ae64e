/*
 * Runs espeak-ng itself through the speech side and adds up the samples it yields, so the program
 * must be installed.
 */
import { expect, test } from 'vitest';
import { createSpeech } from './speech.ts';

const speech = createSpeech();

async function soundOf(text: string, voiceId: string, signal = new AbortController().signal): Promise<number> {
  let samples = 0;
  for await (const piece of (await speech.say(text, voiceId, signal)).pieces) samples += piece.length;
  return samples;
}

test("the system's program speaks, whatever the text looks like", async () => {
  expect(await speech.status()).toBe('success');
  const german = (await speech.voices()).find(({ language }) => language === 'de');
  expect(german?.name).toBe('German');
  expect(await soundOf('Guten Morgen.', german?.id ?? '')).toBeGreaterThan(10_000);
  // The text goes in through standard input, so its dashes can't be taken for a switch.
  expect(await soundOf('--version', 'zh')).toBeGreaterThan(10_000);
  expect(await soundOf('Never said.', 'en', AbortSignal.abort())).toBe(0);
});
