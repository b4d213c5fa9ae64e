import type { Passage } from './ReferenceService.ts';

/** The larger it is, the less the first places of an order count more than the following ones. */
const EVENNESS = 60;

/**
 * The best first. The words that a passage shares with the message count as much as its similarity. One without a
 * vector counts as the most similar, so only its words decide. Summaries come last, because they leave out details.
 */
export function orderPassages(found: readonly Passage[]): Passage[] {
  const isSummary = ({ leftChildId }: Passage) => leftChildId !== null;
  return [...merge(found.filter((one) => !isSummary(one))), ...merge(found.filter(isSummary))];
}

function merge(found: readonly Passage[]): Passage[] {
  const mostSimilar = Math.max(...found.map(({ l1Score }) => l1Score ?? 0));
  const byWords = placesBy(found, ({ relevance }) => relevance);
  const byMeaning = placesBy(found, ({ l1Score }) => -(l1Score ?? mostSimilar));
  const points = (one: Passage) => 1 / (EVENNESS + byWords(one)) + 1 / (EVENNESS + byMeaning(one));
  return found.toSorted((a, b) => points(b) - points(a));
}

/** Each passage's place when the lowest value comes first. Equal ones share a place. */
function placesBy(found: readonly Passage[], read: (passage: Passage) => number) {
  const values = [...new Set(found.map(read))].sort((a, b) => a - b);
  const places = new Map(values.map((value, place) => [value, place]));
  return (passage: Passage) => places.get(read(passage)) ?? 0;
}
