import { link, lstat, mkdir, readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { rename } from '../shared/rename.ts';

interface Move {
  from: string;
  to: string;
  /** Whether a file with this name exists and is replaced. */
  replaces: boolean;
}

/** Moves a folder's contents into another one and replaces existing files. If a move fails, all are undone. */
export async function moveInto(from: string, target: string, aside: string): Promise<void> {
  const moves = await plan(from, target);
  await mkdir(dirname(target), { recursive: true });
  await moveAll(moves, aside);
}

/** Replaced files are kept in the folder `aside`, and restored if a later move fails. */
export async function moveAll(moves: Move[], aside: string): Promise<void> {
  const undo: (() => Promise<void>)[] = [];
  await mkdir(aside);
  try {
    for (const [index, { from, to, replaces }] of moves.entries()) {
      const old = join(aside, String(index));
      if (replaces) {
        // With a link the old file stays at its place until it is replaced, so a crash loses nothing.
        await link(to, old).catch(() => rename(to, old));
        undo.unshift(() => rename(old, to));
      }
      await rename(from, to);
      undo.unshift(() => rename(to, from));
    }
  } catch (error) {
    for (const step of undo) await step();
    throw error;
  } finally {
    await rm(aside, { recursive: true, force: true });
  }
}

/** Plans as few moves as possible: new folders are moved as a whole. */
async function plan(from: string, to: string): Promise<Move[]> {
  const [source, found] = await Promise.all([lstat(from), lstat(to).catch(() => undefined)]);
  if (!found) return [{ from, to, replaces: false }];
  if (source.isFile() && found.isFile()) return [{ from, to, replaces: true }];
  if (!source.isDirectory() || !found.isDirectory()) {
    throw new Error(`A file and a folder of the archive and of the app have the same name: ${basename(to)}`);
  }
  const names = await readdir(from);
  const moves: Move[] = [];
  for (const name of names) moves.push(...(await plan(join(from, name), join(to, name))));
  return moves;
}
