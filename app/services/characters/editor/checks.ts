import { t } from '../../../i18n/translation.ts';
import { isVisible, writtenLength } from '../../utils/text.ts';

/** In chats this name stands for the user. */
const isReserved = (name: string) => name.trim().toLowerCase() === 'user';

/** For a card from elsewhere, whose name may be short or long, but not missing. */
export const isUsableName = (name: string) => isVisible(name) && !isReserved(name);

/** The error in a name, or null. */
export function nameProblem(name: string): string | null {
  if (isReserved(name)) return t('Character cannot be named User');
  if (writtenLength(name) < 3 || !isVisible(name)) return t('Character name must be at least 3 characters');
  if (name.length > 100) return t('Character name must be at less than 100 characters');
  return null;
}

export function descriptionProblem(description: string): string | null {
  return writtenLength(description) < 10 || !isVisible(description)
    ? t('Character description must be at least 10 characters')
    : null;
}

const SAMPLER_VALUES = {
  temp: 'Temperature',
  dynTempRange: 'Temperature range',
  topP: 'Top percentage',
  minP: 'Min percentage',
} as const;

type SamplerValues = Record<keyof typeof SAMPLER_VALUES, number | null>;

/** The valid sampler values, and the errors in the others. */
export function checkSamplerValues(stored: SamplerValues | null): { values: SamplerValues; problems: string[] } {
  const values: SamplerValues = { temp: null, dynTempRange: null, topP: null, minP: null };
  const problems: string[] = [];
  for (const [name, label] of Object.entries(SAMPLER_VALUES) as [keyof SamplerValues, string][]) {
    const value = stored?.[name] ?? null;
    if (value === null || Number(value) >= 0) values[name] = value;
    else problems.push(t('{{name}} must be a number greater than 0', { name: t(label) }));
  }
  return { values, problems };
}
