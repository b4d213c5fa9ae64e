const ENDS = ';!?。！？।؟۔';
/** Quotes and marks that close behind the end of a sentence. */
const CLOSED = '(?:["\'”’»)*_]+(?=\\s|$))';

/** Code, formulas, addresses and the targets of links: the same in every language. */
const KEPT = [
  /`[^`\n]+`/,
  /\$\$[^$]+\$\$/,
  /\$(?!\s)(?:\\.|[^$\n\\])+?(?<!\s)\$(?!\d)/,
  /\]\([^)\s]{1,2000}\)/,
  /(?:https?:\/\/|www\.)[^\s<>()]*[^\s<>().,;:!?'"]/,
  /(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/,
]
  .map(({ source }) => source)
  .join('|');

/** Blocks of code, the lines of a table, and blanks. */
const BEFORE = `(?:\`\`\`[^]*?(?:\`\`\`|$)|[\\s|${ENDS}.])*`;

/**
 * What stands before a sentence, the sentence with the mark that ends it, and further marks. A point ends one only
 * before a blank or at the end. A new line ends a sentence when it begins a paragraph or an item: translators would join
 * them.
 */
const SENTENCE = new RegExp(
  `(${BEFORE})((?:(?!\\n[^\\p{L}]|\`\`\`|\\|)(?:${KEPT}|[^${ENDS}.]|\\.(?!${CLOSED}?(?:\\s|$))))*(?:[${ENDS}.]${CLOSED}?)?)([${ENDS}.]*)`,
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

/** The pieces of a sentence: each second one stays as it is. */
export const piecesOf = (sentence: string): string[] => sentence.split(new RegExp(`(${KEPT})`, 'u'));
