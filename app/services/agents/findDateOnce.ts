import { askTagger } from '../utils/tagger/askTagger.ts';

/** Looks for the first date or time of a text when somebody asks, and remembers it for the next. */
export function findDateOnce(text: string): () => Promise<Date | null> {
  let search: Promise<Date | null> | undefined;
  return () => {
    search ??= askTagger('findComingDate', text);
    return search;
  };
}
