import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileError } from '../shared/AppPaths.ts';

/** Reads a text file of a model. Undefined if it doesn't exist. */
export async function textIn(folder: string, name: string): Promise<string | undefined> {
  try {
    return await readFile(join(folder, name), 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined;
    throw fileError(error, name);
  }
}

export async function jsonIn<Content>(folder: string, name: string): Promise<Content | undefined> {
  const text = await textIn(folder, name);
  return text === undefined ? undefined : JSON.parse(text);
}

/** Like `jsonIn`, but throws if the file doesn't exist. */
export async function neededJson<Content>(folder: string, name: string): Promise<Content> {
  const content = await jsonIn<Content>(folder, name);
  if (content === undefined) throw new Error(`${name} does not exist`);
  return content;
}
