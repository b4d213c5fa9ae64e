import type { TextParts } from '../../utils/tagger/deconstructForKG.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';

const RULES = String.raw`root ::= array
array ::= "[" edge ("," edge){0,9} "]"
edge   ::= "{\"subject\": \"" nouns "\", \"relationship\": \"" relations "\", \"object\": \"" nouns "\"}"`;

/** Lets a small model say of a text only who in it does what to whom. Nothing when the text holds no name or relation. */
export function graphGrammar({ nouns, verbs, prepositions }: TextParts): string | undefined {
  const names = alternatives(nouns);
  const relations = alternatives([...prepositions, ...verbs]);
  return names && relations && `${RULES}\nnouns  ::= ${names}\nrelations  ::= ${relations}`;
}

/** Sanitised, a word holds nothing that a grammar or JSON would read as its own. */
function alternatives(words: readonly string[]): string {
  const texts = new Set(words.map(sanitiseText).filter(Boolean));
  return [...texts].map((text) => `"${text}"`).join(' | ');
}
