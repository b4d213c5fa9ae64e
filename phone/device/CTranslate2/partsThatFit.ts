/**
 * Splits a text in half until each part fits. Prefers the end of a sentence near the middle, then the end of a word.
 */
export function partsThatFit(text: string, fits: (part: string) => boolean): string[] {
  const whole = text.trim();
  if (!whole) return [];
  if (whole.length < 2 || fits(whole)) return [whole];
  const cut = cutOf(whole);
  return [whole.slice(0, cut), whole.slice(cut)].flatMap((part) => partsThatFit(part, fits));
}

function cutOf(text: string): number {
  const middle = text.length / 2;
  const off = (place: number) => Math.abs(place - middle);
  const sentences = new Intl.Segmenter(undefined, { granularity: 'sentence' }).segment(text);
  const [end] = Array.from(sentences, ({ index }) => index)
    .filter((place) => off(place) < middle / 2)
    .sort((a, b) => off(a) - off(b));
  if (end !== undefined) return end;
  const word = new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text).containing(Math.floor(middle));
  return word?.index || Math.floor(middle);
}
