import { readFile } from 'node:fs/promises';

/** A text beside these programs. */
export const textOf = (name: string) => readFile(new URL(name, import.meta.url), 'utf8');
