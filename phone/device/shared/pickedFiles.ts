import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { PickedFile } from '../../ports/documents.ts';
import { type AppPaths, fileError } from './AppPaths.ts';
import { plainExtension } from './sharedStorage.ts';

const LONGEST_NAME = 80;

/** Stores a file that the user picked in a new folder below the caches. */
export async function receiveFile(
  appPaths: AppPaths,
  name: string,
  content: Readable | Uint8Array,
): Promise<PickedFile> {
  const path = `/caches/picked/${randomUUID()}/${asciiName(name)}`;
  const target = await appPaths.real(path);
  const temporary = appPaths.temporary();
  try {
    if (content instanceof Readable) await pipeline(content, createWriteStream(temporary));
    else await writeFile(temporary, content);
    await mkdir(target.slice(0, -basename(target).length), { recursive: true });
  } catch (error) {
    await rm(temporary, { force: true });
    throw fileError(error, name);
  }
  await appPaths.commit(temporary, target);
  return { name, uri: `file://${path}`, size: (await stat(target)).size };
}

/** Converts a file name to ASCII and keeps the extension, because some programs can't open other names. */
export function asciiName(name: string): string {
  const extension = plainExtension(name);
  const stem = name
    .slice(0, name.length - extension.length)
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^A-Za-z0-9-]+/g, '_')
    .slice(0, LONGEST_NAME);
  return (stem.replace(/_/g, '') ? stem : 'file') + extension;
}
