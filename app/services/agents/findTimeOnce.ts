import { askForTime } from '../utils/tagger/askTagger.ts';
import type { MeantTime } from '../utils/tagger/time/readTime.ts';

/** Returns a function that finds the day or time that a text means. It searches only at the first call. */
export function findTimeOnce(text: string): () => Promise<MeantTime | null> {
  let search: Promise<MeantTime | null> | undefined;
  return () => {
    search ??= askForTime(text);
    return search;
  };
}
