import { SideWorker } from '../SideWorker.ts';
import { truncate } from '../text.ts';
import type * as operations from './operations.ts';

const LONGEST_MS = 100;
/** For all patterns of a text: a message waits for them. */
const LONGEST_TOGETHER_MS = 1000;
const SHOWN = 100;

const worker = new SideWorker<typeof operations>(
  () => new Worker(new URL('./patterns.worker.ts', import.meta.url), { type: 'module' }),
  () => import('./operations.ts'),
  LONGEST_MS,
);

/**
 * For patterns that others wrote, some of which would search for ever: what `text.match(pattern)` gives, and null after
 * 100 ms. The page goes on meanwhile.
 */
export async function matchForeignPattern(text: string, pattern: RegExp): Promise<RegExpMatchArray | null> {
  try {
    return await worker.ask('match', { text, pattern });
  } catch (error) {
    console.warn(`The pattern ${truncate(String(pattern), SHOWN)} counts as not found:`, error);
    return null;
  }
}

/** Which of many patterns a text holds, as above. */
export async function findForeignPatterns(text: string, patterns: RegExp[]): Promise<boolean[]> {
  try {
    return await worker.ask('findAll', { text, patterns });
  } catch {
    // One of them searches for ever: now each by itself, as long as there is time.
    const end = Date.now() + LONGEST_TOGETHER_MS;
    const found: boolean[] = [];
    for (const pattern of patterns) {
      found.push(Date.now() < end && (await matchForeignPattern(text, pattern)) !== null);
    }
    return found;
  }
}
