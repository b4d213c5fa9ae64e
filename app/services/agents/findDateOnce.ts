import { askForDate } from '../utils/tagger/askTagger.ts';

/** Returns a function that finds the first date or time in a text. It searches only at the first call. */
export function findDateOnce(text: string): () => Promise<Date | null> {
  let search: Promise<Date | null> | undefined;
  return () => {
    search ??= askForDate('findComingDate', text);
    return search;
  };
}
