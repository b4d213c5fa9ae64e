import { readFile, stat } from 'node:fs/promises';
import { Tokenizer } from '@huggingface/tokenizers';
import { serveThread } from '../shared/serveThread.ts';

interface Parsed {
  /** Another file in its place is read anew. */
  version: string;
  tokenizer: Promise<Tokenizer>;
}

const parsed = new Map<string, Parsed>();

const operations = {
  async tokenize(file: string, text: string): Promise<number[]> {
    return (await tokenizerOf(file)).encode(text).ids;
  },
};

export type TokenizersThread = typeof operations;

serveThread(operations);

async function tokenizerOf(file: string): Promise<Tokenizer> {
  const { mtimeMs, size } = await stat(file);
  const version = `${mtimeMs} ${size}`;
  const known = parsed.get(file);
  if (known?.version === version) return known.tokenizer;
  const tokenizer = parse(file);
  parsed.set(file, { version, tokenizer });
  tokenizer.catch(() => parsed.delete(file));
  return tokenizer;
}

async function parse(file: string): Promise<Tokenizer> {
  return new Tokenizer(JSON.parse(await readFile(file, 'utf8')), {});
}
