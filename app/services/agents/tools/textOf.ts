/** Parameters and outputs are mostly texts, but models may write any JSON value. */
export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : JSON.stringify(value);
}
