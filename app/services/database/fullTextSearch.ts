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
const SHORTEST_PHRASE = 8;
const SHORTEST_WORD = 4;
const NO_NAMES = ['Pronoun', 'Determiner', 'Possessive'];
/** Of a long text its beginning and its end say what it is about; all of it would hold up the page. */
const LONGEST_PART = 2000;

type Tagged = ReturnType<typeof nlp>;

interface Word {
  text: string;
  normal: string;
  tags: Set<string>;
}

/**
 * The match expression of an FTS5 index for free text, "" when nothing in it is worth a search.
 * It holds only letters, digits, "_", blanks, brackets, "*", AND and OR.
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

/** As `prepareFTS5Query`, and with the shortest names: a text may be about a dog, Mum or Tom. */
export function searchExpression(text: string): string {
  const shortNames = findShortNames(text).map((name) => `${name}*`);
  return [prepareFTS5Query(text), ...shortNames].filter(Boolean).join(' OR ');
}

/** Those that are too short for a term of their own. */
function findShortNames(text: string): string[] {
  const words = (nlp(withoutMiddle(text)).docs as unknown as Word[][]).flat();
  const names = words.filter(({ tags }) => tags.has('Noun') && !NO_NAMES.some((tag) => tags.has(tag)));
  return distinct(names.map((word) => cleaned(singular(word)))).filter((name) => name.length === SHORTEST_WORD - 1);
}

const withoutMiddle = (text: string) =>
  text.length > 2 * LONGEST_PART ? `${text.slice(0, LONGEST_PART)}\n${text.slice(-LONGEST_PART)}` : text;

function matchExpression(terms: string[]): string {
  const beginnings = terms.map((term) => `${term}*`).join(' OR ');
  return terms.length < 2 ? beginnings : `(${terms.slice(0, 3).join(' AND ')}) OR (${beginnings})`;
}

export function extractKeyPhrases(text: string): string[] {
  return phrases(nlp(text));
}

/** In the singular, as all of them in lower case and cleaned. */
export function extractNouns(text: string): string[] {
  return nouns(nlp(text));
}

export function extractVerbs(text: string): string[] {
  return verbs(nlp(text));
}

export function extractAdjectives(text: string): string[] {
  return adjectives(nlp(text));
}

/** "" when the word is too short. Other scripts than ours belong to languages in which words change their endings. */
function searchedPart(word: string): string {
  if (/\p{Script=Hangul}/u.test(word)) return word.length > 1 ? word.slice(0, 2) : '';
  if (word.length < SHORTEST_WORD) return '';
  if (!/(?!\p{Script=Latin})\p{L}/u.test(word)) return word;
  return word.slice(0, word.length > 5 ? -2 : -1);
}

/** Nothing but letters, digits, "_" and blanks: a search fails on other white space. */
export function cleanFtsQuery(term: string | null | undefined): string {
  return (term ?? '')
    .replace(/[^\p{L}\p{M}\p{N}_\s]/gu, '')
    .replace(/\s/g, ' ')
    .trim();
}

function phrases(tagged: Tagged): string[] {
  const found = PHRASES.flatMap((pattern) => tagged.match(pattern).out('array') as string[]);
  return distinct(found).filter((phrase) => phrase.includes(' ') && phrase.length >= SHORTEST_PHRASE);
}

function nouns(tagged: Tagged): string[] {
  // Word by word: the tagger's own way rewrites the whole text for each noun.
  const phrases = tagged.nouns().docs as unknown as Word[][];
  return phrases.map((words) => cleaned(words.map(singular).join(' ')));
}

function singular({ text, normal, tags }: Word): string {
  // The tagger's plain form has Latin letters in place of others that look alike.
  if (/(?![a-z])\p{L}/iu.test(text)) return text;
  if (!tags.has('Plural')) return normal;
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
