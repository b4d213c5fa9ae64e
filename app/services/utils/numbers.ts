const UNITS = ['Bytes', 'KB', 'MB', 'GB', 'TB'];

export function formatBytes(bytes: number): string {
  if (!(bytes > 0)) return '0 Byte';
  const unit = Math.max(0, Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), UNITS.length - 1));
  return `${Number((bytes / 1024 ** unit).toFixed(2))} ${UNITS[unit]}`;
}

export function humaniseNumber(count: number): string {
  if (count >= 1e9) return `${(count / 1e9).toFixed(1)}B`;
  if (count >= 1e6) return `${(count / 1e6).toFixed(1)}M`;
  if (count >= 1e3) return `${(count / 1e3).toFixed(1)}K`;
  return String(count);
}

export function softmax(values: number[]): number[] {
  const largest = values.reduce((max, value) => Math.max(max, value), Number.NEGATIVE_INFINITY);
  const powers = values.map((value) => Math.exp(value - largest));
  const sum = powers.reduce((total, power) => total + power, 0);
  return powers.map((power) => power / sum);
}

/** Seconds until a prompt of this length is read, with more when `extra` holds. */
export function estimateLoadingTimeFromPromptCharCount(text: string, extra: boolean): number {
  return Math.round(6 + 0.12 * text.length + (extra ? 40 : 0));
}

/** The decimal number with which a typed text begins, or NaN. Half of the world writes "0,7". */
export function readDecimal(text: string): number {
  const number = Number.parseFloat(text.replace(',', '.'));
  return Number.isFinite(number) ? number : Number.NaN;
}

/** The whole number with which a typed text begins, or NaN: "1.9" is 1. */
export function readWhole(text: string): number {
  return Number.parseInt(text, 10);
}
