const ENDS = '.;!?。！？।؟۔';
/**
 * What stands before a sentence, the sentence with the mark that ends it, and further marks. A point within a number
 * ends nothing. A new line ends a sentence when it begins a paragraph or an item: translators would join them.
 */
const SENTENCE = new RegExp(
  `([\\s${ENDS}]*)((?:(?!\\n[^\\p{L}])(?:[^${ENDS}]|(?<=\\d)\\.(?=\\d)))*[${ENDS}]?)([${ENDS}]*)`,
  'gu',
);

export interface Sentence {
  /** All of it, as it stands in the text. */
  text: string;
  /** What is translated; "" at the end of a text that ends in blanks. */
  body: string;
  /** Around the body; stays as it is. */
  before: string;
  after: string;
}

export function sentencesOf(text: string): Sentence[] {
  return Array.from(text.matchAll(SENTENCE), ([whole, before = '', body = '', after = '']) => ({
    text: whole,
    before,
    body,
    after,
  })).filter((sentence) => sentence.text);
}
