import { readDecimal, readWhole } from '../utils/numbers.ts';

/** What a control's value stands for, or what is wrong with it. */
export type Reading<Value> = { value: Value } | { error: string };

type ParseText<Value> = (text: string) => Reading<Value>;

export const asTyped: ParseText<string> = (text) => ({ value: text });

export const wholeNumber =
  (least: number): ParseText<number> =>
  (text) => {
    const value = readWhole(text);
    if (Number.isNaN(value)) return { error: 'Invalid number' };
    return value < least ? { error: `Must be at least ${least}` } : { value };
  };

export const fraction: ParseText<number> = (text) => {
  const value = readDecimal(text);
  if (Number.isNaN(value)) return { error: 'Invalid number' };
  return value < 0 || value > 1 ? { error: 'Must be between 0 and 1' } : { value };
};

/** `name` is what messages call it; smaller numbers than `least` are refused. */
export const namedNumber =
  (name: string, parse: (text: string) => number, least = Number.NEGATIVE_INFINITY): ParseText<number> =>
  (text) => {
    const value = parse(text);
    // "8k" isn't 8.
    if (Number.isNaN(value) || /\d\p{L}/u.test(text)) return { error: `${name} must be a number` };
    return value < least ? { error: `${name} must be greater than 0` } : { value };
  };
