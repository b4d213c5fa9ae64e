import nlp from 'compromise';

export interface TextParts {
  /** Whole phrases, without pronouns. */
  nouns: string[];
  verbs: string[];
  prepositions: string[];
}

/** The parts of a text from which the knowledge graph is built. */
export function deconstructForKG(text: string): TextParts {
  const tagged = nlp(text);
  tagged.contractions().expand();
  return {
    nouns: distinct(tagged.nouns().not('#Pronoun').out('array')),
    verbs: distinct(tagged.verbs().out('array')),
    prepositions: distinct(tagged.prepositions().out('array')),
  };
}

const distinct = (texts: string[]) => [...new Set(texts)];
