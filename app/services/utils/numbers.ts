import { interfaceLanguage } from '../../i18n/translation.ts';

const UNITS = ['Bytes', 'KB', 'MB', 'GB', 'TB'];
const UNIT_NAMES = ['byte', 'kilobyte', 'megabyte', 'gigabyte', 'terabyte'];

/** Pass 'en' for reports and texts that a model reads. */
export function formatBytes(bytes: number, language = interfaceLanguage()): string {
  // From 1000 on the next unit is used: "0.99 GB" instead of "1018.71 MB".
  const step = Math.floor(Math.log(bytes * 1.024) / Math.log(1024));
  const unit = bytes > 0 ? Math.max(0, Math.min(step, UNITS.length - 1)) : 0;
  const count = bytes > 0 ? Number((bytes / 1024 ** unit).toFixed(2)) : 0;
  if (language !== 'en') return formatUnit(count, UNIT_NAMES[unit] ?? '', language, 'short');
  return count ? `${count} ${UNITS[unit]}` : '0 Byte';
}

/** "12.3K", or the short form in the interface's language. */
export function humaniseNumber(count: number): string {
  const language = interfaceLanguage();
  if (language !== 'en')
    return new Intl.NumberFormat(language, { notation: 'compact', maximumFractionDigits: 1 }).format(count);
  if (count >= 1e9) return `${(count / 1e9).toFixed(1)}B`;
  if (count >= 1e6) return `${(count / 1e6).toFixed(1)}M`;
  if (count >= 1e3) return `${(count / 1e3).toFixed(1)}K`;
  return String(count);
}

/** With a fixed number of decimals, in the interface's language. */
export const formatDecimals = (value: number, digits: number) =>
  new Intl.NumberFormat(interfaceLanguage(), {
    useGrouping: false,
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  }).format(value);

/** "5 minutes", "5 MB". Up to two decimals, or exactly `digits`. */
export const formatUnit = (
  value: number,
  unit: string,
  language: string,
  unitDisplay: 'narrow' | 'short' | 'long' = 'long',
  digits?: number,
) =>
  new Intl.NumberFormat(language, {
    style: 'unit',
    unit,
    unitDisplay,
    useGrouping: false,
    minimumFractionDigits: digits,
    maximumFractionDigits: digits ?? 2,
  }).format(value);

export function softmax(values: number[]): number[] {
  const largest = values.reduce((max, value) => Math.max(max, value), Number.NEGATIVE_INFINITY);
  const powers = values.map((value) => Math.exp(value - largest));
  const sum = powers.reduce((total, power) => total + power, 0);
  return powers.map((power) => power / sum);
}

/** Estimated seconds until the model has read a prompt of this length; 40 more with `extra`. */
export function estimateLoadingTimeFromPromptCharCount(text: string, extra: boolean): number {
  return Math.round(6 + 0.12 * text.length + (extra ? 40 : 0));
}

/** The decimal number at the start of a typed text, or NaN. Accepts "0,7" too. */
export function readDecimal(text: string): number {
  const number = Number.parseFloat(text.replace(',', '.'));
  return Number.isFinite(number) ? number : Number.NaN;
}

/** The whole number at the start of a typed text, or NaN. "1.9" gives 1. */
export function readWhole(text: string): number {
  return Number.parseInt(text, 10);
}
