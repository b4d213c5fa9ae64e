import { BackgroundWorker } from '../BackgroundWorker.ts';
import { truncate } from '../text.ts';
import type * as operations from './patternOperations.ts';

const TIMEOUT_MS = 100;
/** For all patterns of one text, because a message waits for them. */
const TOTAL_TIMEOUT_MS = 1000;
const LOGGED_LENGTH = 100;

const worker = new BackgroundWorker<typeof operations>(
  () => new Worker(new URL('./patterns.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./patternOperations.ts'),
  TIMEOUT_MS,
);

/**
 * Like `text.match(pattern)`, for patterns from outside, some of which would never finish. Gives null after 100 ms, and
 * doesn't block the page.
 */
export async function matchUntrustedPattern(text: string, pattern: RegExp): Promise<RegExpMatchArray | null> {
  try {
    return await worker.call('match', { text, pattern });
  } catch (error) {
    console.warn(`The pattern ${truncate(String(pattern), LOGGED_LENGTH)} was not searched:`, error);
    return null;
  }
}

/** Which of the patterns match, with the same limit. */
export async function testUntrustedPatterns(text: string, patterns: RegExp[]): Promise<boolean[]> {
  try {
    return await worker.call('findAll', { text, patterns });
  } catch {
    // One of them never finishes. Each is tried alone until the time is over.
    const end = Date.now() + TOTAL_TIMEOUT_MS;
    const found: boolean[] = [];
    for (const pattern of patterns) {
      found.push(Date.now() < end && (await matchUntrustedPattern(text, pattern)) !== null);
    }
    return found;
  }
}
