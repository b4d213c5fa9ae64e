/**
 * Sorts a copy and rounds to 0.1 ms; an empty list gives zeros.
 */
export function spread(times: number[]): { 'median ms': number; 'slowest ms': number } {
  const sorted = times.toSorted((a, b) => a - b);
  const rounded = (time = 0) => Math.round(time * 10) / 10;
  return { 'median ms': rounded(sorted[Math.floor(sorted.length / 2)]), 'slowest ms': rounded(sorted.at(-1)) };
}
