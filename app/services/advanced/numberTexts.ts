/** The decimal number with which a typed text begins, or NaN. */
export function readDecimal(text: string): number {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : Number.NaN;
}

/** The whole number with which a typed text begins, or NaN: "1.9" is 1. */
export function readWhole(text: string): number {
  return Number.parseInt(text, 10);
}
