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

type Tagged = ReturnType<typeof nlp>;

/**
 * The match expression of an FTS5 index for free text, "" when nothing in it is worth a search.
 * It holds only letters, digits, "_", blanks, brackets, "*", AND and OR.
 */
export function prepareFTS5Query(text: string | null | undefined): string {
  const plain = (text ?? '').toLowerCase().trim();
  if (!plain) return '';
  const tagged = nlp(plain);
  const single = [...nouns(tagged), ...verbs(tagged), ...adjectives(tagged)]
    .flatMap((item) => item.split(/\s+/))
    .filter((word) => word.length >= SHORTEST_WORD);
  const terms = distinct([...phrases(tagged), ...single].map(cleanFtsQuery)).filter(Boolean);
  return matchExpression(terms);
}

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

/** Nothing but ASCII letters, digits, "_" and white space. */
export function cleanFtsQuery(term: string | null | undefined): string {
  return (term ?? '').replace(/[^A-Za-z0-9_\s]/g, '').trim();
}

function phrases(tagged: Tagged): string[] {
  const found = PHRASES.flatMap((pattern) => tagged.match(pattern).out('array') as string[]);
  return distinct(found).filter((phrase) => phrase.includes(' ') && phrase.length >= SHORTEST_PHRASE);
}

function nouns(tagged: Tagged): string[] {
  // Of a copy: making the singular changes the text it is taken from.
  return cleaned((tagged.clone() as Tagged).nouns().toSingular());
}

function verbs(tagged: Tagged): string[] {
  return cleaned(tagged.verbs());
}

function adjectives(tagged: Tagged): string[] {
  return cleaned(tagged.adjectives());
}

function cleaned(view: { out(format: 'array'): unknown }): string[] {
  return (view.out('array') as string[]).map((item) => cleanFtsQuery(item.trim().toLowerCase()));
}

function distinct(items: string[]): string[] {
  return [...new Set(items)];
}
