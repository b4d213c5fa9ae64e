const END_MARKS = ';!?。！？।؟۔';
/** Closing quotes and marks after the end of a sentence. */
const CLOSING_MARKS = '(?:["\'”’»)*_]+(?=\\s|$))';

/** Code, formulas and addresses, which are not translated. */
const UNTRANSLATED = [
  /`[^`\n]+`/,
  /\$\$[^$]+\$\$/,
  /\$(?!\s)(?:\\.|[^$\n\\])+?(?<!\s)\$(?!\d)/,
  /\]\([^)\s]{1,2000}\)/,
  /(?:https?:\/\/|www\.)[^\s<>()]*[^\s<>().,;:!?'"]/,
  /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/,
]
  .map(({ source }) => source)
  .join('|');

/** Code blocks, table lines and spaces between sentences. */
const BEFORE = `(?:\`\`\`[^]*?(?:\`\`\`|$)|[\\s|${END_MARKS}.])*`;

/**
 * Groups: the text before a sentence, the sentence with its end mark, and further marks. A full stop ends a sentence
 * only before a space or at the end. A line break ends one before a paragraph or a list item, because translators would
 * join them.
 */
const SENTENCE = new RegExp(
  `(${BEFORE})((?:(?!\\n[^\\p{L}]|\`\`\`|\\|)(?:${UNTRANSLATED}|[^${END_MARKS}.]|\\.(?!${CLOSING_MARKS}?(?:\\s|$))))*(?:[${END_MARKS}.]${CLOSING_MARKS}?)?)([${END_MARKS}.]*)`,
  'gu',
);

export interface Sentence {
  /** The complete part of the text. */
  text: string;
  /** The part to translate; "" for spaces at the end of a text. */
  body: string;
  /** The text around the body, which is kept unchanged. */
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

/** Splits a sentence into pieces. Every second piece is not translated. */
export const piecesOf = (sentence: string): string[] => sentence.split(new RegExp(`(${UNTRANSLATED})`, 'u'));
