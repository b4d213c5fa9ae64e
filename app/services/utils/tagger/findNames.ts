import nlp from 'compromise';

/** The names in a text, word by word. */
export function findNames(text: string): string[] {
  const words = nlp(text).match('#ProperNoun').not('#Pronoun').terms().out('array') as string[];
  return words.map((word) => word.replace(/['’]s?(?=\P{L}*$)/u, ''));
}
