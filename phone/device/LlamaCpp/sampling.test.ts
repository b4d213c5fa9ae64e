/*
 * Checks the choice of tokens without a model: fixed chances and given random numbers make chooser
 * repeatable, and letters stand in for tokens where RepetitionGuard is tested.
 */
import type { LlamaModel, Token } from 'node-llama-cpp';
import { expect, it } from 'vitest';
import { RepetitionGuard } from './RepetitionGuard.ts';
import { chooser, type SamplerValues } from './sampling.ts';

const values = { temperature: 1, dynamicTemperatureRange: 0.9, mirostatMode: 0, mirostatTau: 1, mirostatEta: 0.5 };
const candidates = (...chances: number[]) => new Map(chances.map((chance, token) => [token as Token, chance]));

/** How often the first candidate is chosen, over evenly spread random numbers. */
function share(sampler: Partial<SamplerValues>, given: ReadonlyMap<Token, number>): number {
  const spread = Array.from({ length: 1000 }, (_, index) => (index + 0.5) / 1000);
  // A new chooser for each number keeps Mirostat's limit from carrying over between draws.
  return (
    spread.filter((random) => chooser({ ...values, ...sampler } as SamplerValues, () => random)(given) === 0).length /
    1000
  );
}

it('is bold where the model doubts, and careful where it is sure', () => {
  const sure = candidates(0.9, 0.05, 0.05);
  const doubting = candidates(0.4, 0.3, 0.3);
  // The entropy of these chances is 36% of the highest possible, so the temperature becomes 0.1 +
  // 1.8 * 0.36 = 0.75 and the share rises from 0.9 to about 0.96. The doubting ones reach 99%, a
  // temperature of 1.88 and a share of 0.37.
  expect(share({}, sure)).toBeGreaterThan(0.93);
  expect(share({}, doubting)).toBeLessThan(0.4);
});

it('lets Mirostat cut surprising words, the more so after a surprise', () => {
  const given = candidates(0.7, 0.2, 0.1);
  // 0.1 is a surprise of 3.3 bits, and 2 are allowed at first.
  const randoms = [0.99, 0.99, 0.99];
  const choose = chooser({ ...values, mirostatMode: 2 } as SamplerValues, () => randoms.pop() ?? 0);
  // The limit of 2 bits leaves just the first candidate, whose surprise of 0 raises the limit to
  // 2.5. Now 0.2 fits with its 2.3 bits and is chosen, which lowers the limit to 1.9, so the third
  // choice is the first candidate again.
  expect([choose(given), choose(given), choose(given)]).not.toContain(2);
  expect(share({ mirostatMode: 2, mirostatTau: 5 }, given)).toBeCloseTo(0.7, 1);
});

it('finds words that would go on repeating the chat, but not beyond a line', () => {
  const letters = { detokenize: ([token = 0]) => String.fromCharCode(token) } as unknown as LlamaModel;
  const options = { dryMultiplier: 0.8, dryBase: 1.75, dryAllowedLength: 2, dryPenaltyRange: 1024 };
  const repetitions = (text: string) => {
    const tokens = Array.from(text, (letter) => letter.charCodeAt(0) as Token);
    const found = [...new RepetitionGuard(letters, options).repetitions(tokens)];
    return Object.fromEntries(found.map(([token, length]) => [String.fromCharCode(token), length]));
  };
  expect(repetitions('xabcd yabce zabc')).toEqual({ d: 3, e: 3 });
  expect(repetitions('abcd\nc')).toEqual({});
  // "abc" was there before, but a line break followed it, and that isn't reported.
  expect(repetitions('abc\n abc')).toEqual({});
});
