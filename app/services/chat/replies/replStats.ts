/*
 * Reads a line of engine statistics into numbers, matching each part between semicolons against a
 * known prefix.
 */
import type { ReplStats } from '../ChatService.ts';

const FIELDS: [prefix: string, field: keyof ReplStats][] = [
  ['prefill: ', 'prefillTps'],
  ['decode: ', 'decodeTps'],
  ['context usage: ', 'contextUsage'],
];

/** Reads "prefill: 12.5;decode: 4.25;context usage: 30". */
export function parseReplStats(text: string): ReplStats {
  const stats: ReplStats = { prefillTps: 0, decodeTps: 0, contextUsage: 0 };
  for (const part of text.split(';')) {
    const known = FIELDS.find(([prefix]) => part.startsWith(prefix));
    // Parts without a known prefix are skipped. Text that isn't a number gives NaN, which becomes
    // 0 here.
    if (known) stats[known[1]] = Number.parseFloat(part.slice(known[0].length)) || 0;
  }
  return stats;
}
