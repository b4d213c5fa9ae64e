/** Blanks and signs without a width show nothing. */
export const isVisible = (text: string) => /[^\s\p{Default_Ignorable_Code_Point}]/u.test(text);

export function truncate(text: string, length: number): string {
  if (text.length <= length) return text;
  return `${text.replaceAll('\n', ' ').trim().slice(0, length)}...`;
}

/** One character shorter than asked for, then "...". */
export function shortenString<Text extends string | null | undefined>(text: Text, length: number): Text | string {
  return text && text.length > length ? `${text.slice(0, length - 1)}...` : text;
}

const ARTICLES = ['the', 'a'];

/** "The Wise Owl" gives "Wise". */
export function getFirstName(name: string | null | undefined): string {
  const words = (name ?? '').split(' ');
  const first = words.findIndex((word) => !ARTICLES.includes(word.toLowerCase()));
  return words[first < 0 ? words.length - 1 : first] ?? '';
}

/** The first name, or the whole one where somebody else has the same. */
export function shortNameAmong(name: string, names: readonly string[]): string {
  const first = getFirstName(name);
  return names.some((other) => other !== name && getFirstName(other) === first) ? name : first;
}

export const capitalise = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

/** "max_results" gives "Max Results". */
export function snakeCaseToDisplay(text: string): string {
  return text.replaceAll('_', ' ').split(' ').map(capitalise).join(' ');
}

export function removeThinkingTags(text: string): string {
  return text.replace(/<think>[\s\S]*?<\/think>/gi, '').trim();
}

/** Also without one that begins the text and was cut off, or whose first mark a server has left out. */
export const withoutThoughts = (text: string) =>
  removeThinkingTags(text)
    .replace(/^<think>[\s\S]*$|^[\s\S]*?<\/think>/i, '')
    .trim();

/** The shortest ending of the first text with which the second begins. */
export function findOverlapAtEnding(first: string, second: string): string | undefined {
  const longest = Math.min(first.length, second.length);
  for (let length = 1; length <= longest; length++) {
    const ending = first.slice(-length);
    if (second.startsWith(ending)) return ending;
  }
  return undefined;
}

export function splitIntoSentences(text: string): string[] {
  return text
    .split(/[;.!?]/)
    .map((sentence) => sentence.trim())
    .filter(Boolean);
}

/** Two halves, cut at a blank near the middle; one where there is no blank. */
export function splitStringByMiddleSpace(text: string): string[] {
  const middle = Math.floor(text.length / 2);
  const after = text.indexOf(' ', middle);
  const cut = after >= 0 ? after : text.lastIndexOf(' ', middle);
  return cut < 0 ? [text] : [text.slice(0, cut), text.slice(cut + 1)];
}

/** Lines for a label about as wide as it is high. The given width is not used. */
export function breakTextIntoSquare(text: string, _width?: number): string[] {
  const width = Math.floor(Math.sqrt(text.length));
  const lines = [''];
  for (const word of text.split(' ')) {
    const line = lines.at(-1) ?? '';
    if (line.length + word.length <= width) lines[lines.length - 1] = line ? `${line} ${word}` : word;
    else lines.push(word);
  }
  return lines.filter(Boolean);
}

export function countWords(text: string): number {
  return text.split(/\s+/).length;
}

export function tryDecodeURIComponent(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

const RECENT_MESSAGES = 5;

/** The newest messages in lower case, newest first, one on a line. */
export function getLastFewChatHistoriesAsString(history: { message: string }[]): string {
  return history
    .slice(-RECENT_MESSAGES)
    .reverse()
    .map(({ message }) => message.toLowerCase())
    .join('\n');
}

/** In letters: a sign that stands for a whole syllable or word counts as three. */
export const writtenLength = (text: string): number =>
  text.replace(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu, '...').length;

/** Letters that stand for others, but aren't made of them. */
const ALIKE: Readonly<Record<string, string>> = { ı: 'i', ł: 'l', đ: 'd', ø: 'o', ς: 'σ' };

/** For searching: without capitals and accents, and in the usual width. */
export const folded = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/([\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}])\p{M}+/gu, '$1')
    .normalize('NFC')
    .toLowerCase()
    .replace(/[ıłđøς]/g, (letter) => ALIKE[letter] ?? letter);

/** Every search in a list compares like this. */
export function isFound(search: string, ...texts: string[]): boolean {
  const wanted = folded(search);
  return texts.some((text) => folded(text).includes(wanted));
}

/** What separates the entries of a list that the user types, in whatever script. */
export const LIST_COMMA = /[,、，،]/;
