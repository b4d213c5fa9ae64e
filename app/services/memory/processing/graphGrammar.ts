import type { TextParts } from '../../utils/tagger/deconstructForKG.ts';
import { sanitiseText } from '../embeddings/sanitiseText.ts';

const RULES = String.raw`root ::= array
array ::= "[" edge ("," edge){0,9} "]"
edge   ::= "{\"subject\": \"" nouns "\", \"relationship\": \"" relations "\", \"object\": \"" nouns "\"}"`;

/** Restricts a small model to the names and relations of the text. Undefined when it has none. */
export function graphGrammar({ nouns, verbs, prepositions }: TextParts): string | undefined {
  const names = alternatives(nouns);
  const relations = alternatives([...prepositions, ...verbs]);
  return names && relations && `${RULES}\nnouns  ::= ${names}\nrelations  ::= ${relations}`;
}

/** Sanitised words need no escaping in the grammar or in JSON. */
function alternatives(words: readonly string[]): string {
  const texts = new Set(words.map(sanitiseText).filter(Boolean));
  return [...texts].map((text) => `"${text}"`).join(' | ');
}
