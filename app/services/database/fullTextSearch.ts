import nlp from 'compromise';

const PHRASES = [
  '#Adjective+ #Noun+',
  '#Verb+ (#Determiner|#Adjective)* #Noun+',
  '#Noun+',
  '#Noun+ #Verb+ #Adverb+',
  '#Noun+ #Preposition+ (#Determiner|#Adjective)* #Noun+',
  '#Verb+ #Preposition+ (#Determiner|#Adjective)* #Noun+',
  '(#Adjective|#Noun)+ #Preposition+ (#Determiner|#Adjective)* (#Noun|#Verb)+',
];
const MIN_PHRASE_LENGTH = 8;
const MIN_WORD_LENGTH = 4;
const JOINER = /[-\u2010\u2011./:]/;
const JOINED_WORD = new RegExp(`[\\p{L}\\p{M}\\p{N}]+(?:${JOINER.source}[\\p{L}\\p{M}\\p{N}]+)+`, 'gu');
const TAGS_OF_NO_NAME = ['Pronoun', 'Determiner', 'Possessive'];
/** Only the beginning and the end of a long text are analysed: all of it would block the page. */
const MAX_PART_LENGTH = 2000;

type Tagged = ReturnType<typeof nlp>;

interface Word {
  text: string;
  normal: string;
  tags: Set<string>;
}

/**
 * The FTS5 match expression for free text, "" if it has no words worth searching for. Consists only of letters, digits,
 * "_", spaces, brackets, "*", AND and OR.
 */
export function prepareFTS5Query(text: string | null | undefined): string {
  const plain = (text ?? '').toLowerCase().trim();
  if (!plain) return '';
  const tagged = nlp(withoutMiddle(plain));
  const single = [...nouns(tagged), ...verbs(tagged), ...adjectives(tagged)]
    .flatMap((item) => item.split(/\s+/))
    .map(searchedPart);
  const terms = distinct([...phrases(tagged), ...single].map(cleanFtsQuery)).filter(Boolean);
  return matchExpression(terms);
}

/** Like `prepareFTS5Query`, but also finds names of three letters, such as Tom, and words such as "E-47". */
export function searchExpression(text: string): string {
  const shortNames = findShortNames(text).map((name) => `${name}*`);
  return [prepareFTS5Query(text), ...shortNames, ...findJoinedWords(text)].filter(Boolean).join(' OR ');
}

/** The index holds the parts of such a word as adjacent words. */
function findJoinedWords(text: string): string[] {
  const found = withoutMiddle(text).toLowerCase().match(JOINED_WORD) ?? [];
  return distinct(found.filter((word) => /[-\p{N}]/u.test(word))).map((word) => word.split(JOINER).join(' + '));
}

function findShortNames(text: string): string[] {
  const words = (nlp(withoutMiddle(text)).docs as unknown as Word[][]).flat();
  const names = words.filter(({ tags }) => tags.has('Noun') && !TAGS_OF_NO_NAME.some((tag) => tags.has(tag)));
  return distinct(names.map((word) => cleaned(singular(word)))).filter((name) => name.length === MIN_WORD_LENGTH - 1);
}

const withoutMiddle = (text: string) =>
  text.length > 2 * MAX_PART_LENGTH ? `${text.slice(0, MAX_PART_LENGTH)}\n${text.slice(-MAX_PART_LENGTH)}` : text;

function matchExpression(terms: string[]): string {
  const beginnings = terms.map((term) => `${term}*`).join(' OR ');
  return terms.length < 2 ? beginnings : `(${terms.slice(0, 3).join(' AND ')}) OR (${beginnings})`;
}

export function extractKeyPhrases(text: string): string[] {
  return phrases(nlp(text));
}

/** In the singular. */
export function extractNouns(text: string): string[] {
  return nouns(nlp(text));
}

export function extractVerbs(text: string): string[] {
  return verbs(nlp(text));
}

export function extractAdjectives(text: string): string[] {
  return adjectives(nlp(text));
}

/** "" if the word is too short. In non-Latin scripts the end is cut off, as these languages change the endings of words. */
function searchedPart(word: string): string {
  if (/\p{Script=Hangul}/u.test(word)) return word.length > 1 ? word.slice(0, 2) : '';
  if (word.length < MIN_WORD_LENGTH) return '';
  if (!/(?!\p{Script=Latin})\p{L}/u.test(word)) return word;
  return word.slice(0, word.length > 5 ? -2 : -1);
}

/** Keeps only letters, digits, "_" and spaces: FTS5 fails on other white space. */
export function cleanFtsQuery(term: string | null | undefined): string {
  return (term ?? '')
    .replace(/[^\p{L}\p{M}\p{N}_\s]/gu, '')
    .replace(/\s/g, ' ')
    .trim();
}

function phrases(tagged: Tagged): string[] {
  const found = PHRASES.flatMap((pattern) => tagged.match(pattern).out('array') as string[]);
  return distinct(found).filter((phrase) => phrase.includes(' ') && phrase.length >= MIN_PHRASE_LENGTH);
}

function nouns(tagged: Tagged): string[] {
  // Word by word, because the library's own method rewrites the whole text for each noun.
  const phrases = tagged.nouns().docs as unknown as Word[][];
  return phrases.map((words) => cleaned(words.map(singular).join(' ')));
}

function singular({ text, normal, tags }: Word): string {
  // The library's normal form replaces other scripts' letters by similar Latin ones.
  if (/(?![a-z])\p{L}/iu.test(text)) return text;
  if (!tags.has('Plural')) return normal.replace(/'s?$/, '');
  const { two } = nlp.methods() as {
    two: { transform: { noun: { toSingular(word: string, model: object): string } } };
  };
  return two.transform.noun.toSingular(normal, nlp.model());
}

function verbs(tagged: Tagged): string[] {
  return (tagged.verbs().out('array') as string[]).map(cleaned);
}

function adjectives(tagged: Tagged): string[] {
  return (tagged.adjectives().out('array') as string[]).map(cleaned);
}

function cleaned(item: string): string {
  return cleanFtsQuery(item.trim().toLowerCase());
}

function distinct(items: string[]): string[] {
  return [...new Set(items)];
}
