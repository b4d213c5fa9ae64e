/** cyrb53: a whole number below 2 ** 53, and 0 for what isn't a text. */
export function getStringHash(text: unknown, seed = 0): number {
  if (typeof text !== 'string') return 0;
  let high = 0xdeadbeef ^ seed;
  let low = 0x41c6ce57 ^ seed;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    // `Math.imul` keeps the exact low 32 bits, which an ordinary product would lose above 2 ** 53.
    high = Math.imul(high ^ code, 2654435761);
    low = Math.imul(low ^ code, 1597334677);
  }
  high = Math.imul(high ^ (high >>> 16), 2246822507) ^ Math.imul(low ^ (low >>> 13), 3266489909);
  // Uses the `high` just mixed above, so swapping these lines changes every hash.
  low = Math.imul(low ^ (low >>> 16), 2246822507) ^ Math.imul(high ^ (high >>> 13), 3266489909);
  // 21 bits of `low` above 32 of `high`, made unsigned.
  return 2 ** 32 * (low & 0x1fffff) + (high >>> 0);
}
