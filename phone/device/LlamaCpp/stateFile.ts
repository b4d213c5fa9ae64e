import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { appendFile, mkdir, open, readdir, rm, stat, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { LlamaContextSequence, Token } from 'node-llama-cpp';
import { OUTDATED } from '../../ports/LlamaCpp.ts';
import { renameNow } from '../shared/rename.ts';
import type { ModelFile } from './models.ts';

/** Digits of the number at the end of the file, which is the length of the line before it. */
const LENGTH_DIGITS = 12;
const CLOSING = 'veyra-state';

/**
 * The last line of a state file. It detects truncated files and states of other models or settings. Those would load
 * without an error, but produce nonsense or crash the process.
 */
interface ClosingLine {
  kind: typeof CLOSING;
  stateSize: number;
  fingerprint: string;
  tokens: string;
}

export interface StoredState {
  file: string;
  tokens: Token[];
}

const expected = new Map<string, Promise<unknown>>();

/** Reading this file waits for `written`, for example when a chat is opened again right after closing. */
export function delayReadsUntil(file: string, written: Promise<unknown>): void {
  const settled = written.catch(() => {});
  expected.set(file, settled);
  settled.then(() => {
    if (expected.get(file) === settled) expected.delete(file);
  });
}

/** Identifies what a state depends on: the model file and the settings of its context. */
export const fingerprint = ({ file, size, modified }: ModelFile, settings: readonly unknown[]): string =>
  JSON.stringify([file, size, modified, ...settings]);

/** The content of a state file. Undefined if it is incomplete or doesn't match the fingerprint. */
export async function readStoredState(file: string, fingerprint: string): Promise<StoredState | undefined> {
  await expected.get(file);
  const closing = await readClosingLine(file);
  if (closing?.fingerprint !== fingerprint) return undefined;
  const bytes = Buffer.from(closing.tokens, 'base64');
  const tokens = new Uint32Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.byteLength));
  return { file, tokens: Array.from(tokens) as Token[] };
}

/** False if the file exists but is truncated or isn't a state file. */
export async function isStateFileReadable(file: string): Promise<boolean> {
  const size = await stat(file).then(
    (found) => found.size,
    () => 0,
  );
  return size === 0 || (await readClosingLine(file)) !== undefined;
}

/** The largest size of a folder with states. The least recently used ones are deleted. */
const MOST_BYTES = 2 ** 30;

export async function markAsUsed(file: string): Promise<void> {
  const now = new Date();
  // Updates the time of last use. If this fails, the file may be deleted earlier.
  await utimes(file, now, now).catch(() => {});
}

/**
 * Until a talk's state is stored at its end, an empty file stands for it, with the time of the newest message. Whoever deletes
 * texts deletes the states that may hold them: if the file is gone by then, nothing is stored.
 */
export async function announceState(file: string): Promise<void> {
  // If this fails, the next start only takes longer.
  await mkdir(dirname(file), { recursive: true }).catch(() => {});
  await appendFile(file, '').catch(() => {});
  await markAsUsed(file);
}

export const isStateWanted = (file: string): Promise<boolean> =>
  stat(file).then(
    () => true,
    () => false,
  );

/** Nobody goes on with this chat. */
export async function deleteIfOutdated(file: string): Promise<void> {
  const mark = `${file}${OUTDATED}`;
  if (!(await isStateWanted(mark))) return;
  await rm(file, { force: true });
  await rm(mark, { force: true });
}

async function removeOldest(folder: string, newest: string): Promise<void> {
  const names = await readdir(folder);
  const files = await Promise.all(
    names.map(async (name) => {
      const file = join(folder, name);
      // The file may have just been deleted.
      const { size, mtimeMs } = await stat(file).catch(() => ({ size: 0, mtimeMs: 0 }));
      return { file, size, mtimeMs };
    }),
  );
  let kept = 0;
  for (const { file, size } of files.sort((one, other) => other.mtimeMs - one.mtimeMs)) {
    kept += size;
    if (kept > MOST_BYTES && file !== newest) await rm(file, { force: true }).catch(() => {});
  }
}

/**
 * Writes a sequence's state to a temporary file first, so that the target is never incomplete. `mustExist`: if the target
 * was deleted meanwhile, nothing is stored.
 */
export async function storeState(
  sequence: LlamaContextSequence,
  file: string,
  fingerprint: string,
  workFolder: string,
  mustExist: boolean,
): Promise<void> {
  const temporary = join(workFolder, randomUUID());
  try {
    const tokens = Buffer.from(Uint32Array.from(sequence.contextTokens).buffer).toString('base64');
    await sequence.saveStateToFile(temporary);
    const { size } = await stat(temporary);
    const closing: ClosingLine = { kind: CLOSING, stateSize: size, fingerprint, tokens };
    const line = JSON.stringify(closing);
    await appendFile(temporary, `\n${line}\n${String(Buffer.byteLength(line)).padStart(LENGTH_DIGITS, '0')}`);
    await mkdir(dirname(file), { recursive: true });
    // Writing a large state takes seconds. Nothing may come between these two.
    if (mustExist && !existsSync(file)) return;
    renameNow(temporary, file);
    await removeOldest(dirname(file), file);
  } finally {
    await rm(temporary, { force: true });
  }
}

async function readClosingLine(file: string): Promise<ClosingLine | undefined> {
  const handle = await open(file).catch(() => undefined);
  if (!handle) return undefined;
  try {
    const { size } = await handle.stat();
    const read = async (length: number, position: number) => {
      const { buffer, bytesRead } = await handle.read(Buffer.alloc(length), 0, length, position);
      return buffer.toString('utf8', 0, bytesRead);
    };
    const length = Number(await read(LENGTH_DIGITS, Math.max(0, size - LENGTH_DIGITS)));
    const start = size - LENGTH_DIGITS - 1 - length;
    if (!(length > 0) || start < 1) return undefined;
    const closing = JSON.parse(await read(length, start)) as ClosingLine;
    return closing.kind === CLOSING && closing.stateSize === start - 1 ? closing : undefined;
  } catch {
    return undefined;
  } finally {
    await handle.close();
  }
}
