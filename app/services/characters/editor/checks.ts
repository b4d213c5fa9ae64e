import { isVisible, writtenLength } from '../../utils/text.ts';

/** What is wrong with a name, or null. */
export function nameProblem(name: string): string | null {
  if (name.toLowerCase() === 'user') return 'Character cannot be named User';
  if (writtenLength(name) < 3 || !isVisible(name)) return 'Character name must be at least 3 characters';
  if (name.length > 100) return 'Character name must be at less than 100 characters';
  return null;
}

export function descriptionProblem(description: string): string | null {
  return writtenLength(description) < 10 || !isVisible(description)
    ? 'Character description must be at least 10 characters'
    : null;
}

const SAMPLER_VALUES = {
  temp: 'Temperature',
  dynTempRange: 'Temperature range',
  topP: 'Top percentage',
  minP: 'Min percentage',
} as const;

type SamplerValues = Record<keyof typeof SAMPLER_VALUES, number | null>;

/** The sampler values that a model can work with, and what is wrong with the others. */
export function checkSamplerValues(stored: SamplerValues | null): { values: SamplerValues; problems: string[] } {
  const values: SamplerValues = { temp: null, dynTempRange: null, topP: null, minP: null };
  const problems: string[] = [];
  for (const [name, label] of Object.entries(SAMPLER_VALUES) as [keyof SamplerValues, string][]) {
    const value = stored?.[name] ?? null;
    if (value === null || Number(value) >= 0) values[name] = value;
    else problems.push(`${label} must be a number greater than 0`);
  }
  return { values, problems };
}
