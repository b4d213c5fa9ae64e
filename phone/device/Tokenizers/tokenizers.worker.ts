/*
 * Turns texts into token ids in a worker thread, with a parser for tokenizer JSON and one for
 * SentencePiece files. Each kind has its own cache from `parserOf`, with one entry for each path.
 */
import { readFile, stat } from 'node:fs/promises';
import { SentencePieceProcessor } from '@agnai/sentencepiece-js';
import { Tokenizer } from '@huggingface/tokenizers';
import { serveThread } from '../shared/serveThread.ts';

interface Parsed<Parser> {
  /** Another file in its place is read anew. */
  version: string;
  parser: Promise<Parser>;
}

const tokenizerOf = parserOf(async (file) => new Tokenizer(JSON.parse(await readFile(file, 'utf8')), {}));
const piecesOf = parserOf(async (file) => {
  const pieces = new SentencePieceProcessor();
  await pieces.load(file);
  return pieces;
});

const operations = {
  async tokenize(file: string, text: string): Promise<number[]> {
    return (await tokenizerOf(file)).encode(text).ids;
  },

  async tokenizeSentencePiece(file: string, text: string): Promise<number[]> {
    return (await piecesOf(file)).encodeIds(text);
  },
};

export type TokenizersThread = typeof operations;

serveThread(operations);

/** Reads each file once, as long as it stays the same. */
function parserOf<Parser>(parse: (file: string) => Promise<Parser>): (file: string) => Promise<Parser> {
  const parsed = new Map<string, Parsed<Parser>>();
  return async (file) => {
    const { mtimeMs, size } = await stat(file);
    // A change of either the time or the size counts as another file.
    const version = `${mtimeMs} ${size}`;
    const known = parsed.get(file);
    if (known?.version === version) return known.parser;
    const parser = parse(file);
    // The promise is stored before parsing ends, so calls that come meanwhile share it instead of
    // reading the file again.
    parsed.set(file, { version, parser });
    // A failed attempt is forgotten, so the next call tries again. The caller still gets the error
    // from the promise returned below.
    parser.catch(() => parsed.delete(file));
    return parser;
  };
}
