import { backendFor } from './backend.ts';

/** Ends the package's own grammars; after it nothing could follow the object. */
const TRAILING_LINES = / "(\\n)+" \[\\n\]\*$/m;

/** A GBNF grammar for the JSON texts that a schema describes. */
export async function grammarOfSchema(schema: string): Promise<string> {
  const backend = await backendFor('');
  const { grammar } = await backend.createGrammarForJsonSchema(JSON.parse(schema));
  return grammar.replace(TRAILING_LINES, '');
}
