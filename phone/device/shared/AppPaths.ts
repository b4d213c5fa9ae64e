import { randomUUID } from 'node:crypto';
import { access, lstat, mkdir, open, readdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, join, posix, sep } from 'node:path';
import type { Path, Source } from '../../ports/paths.ts';
import { rename } from './rename.ts';

const ROOTS = ['documents', 'caches', 'temporary'];

/** Returns the real path of an address in the shared storage. */
export type SharedStorage = (address: string) => Promise<string>;

/** Maps the app's virtual paths to files of this machine. No path can leave the three root folders. */
export class AppPaths {
  /** For temporary files: on the same disk as the root folders, but outside them. */
  readonly workFolder: string;
  private readonly rootsFolder: string;
  /** Set by the port that keeps the phone's shared storage. */
  sharedStorage: SharedStorage = async (address) => {
    throw new Error(`${address} does not exist`);
  };
  /** Called for each committed file. Set by the same port. */
  onCommitted: (target: string) => void = () => {};

  constructor(dataFolder: string) {
    this.rootsFolder = join(dataFolder, 'roots');
    this.workFolder = join(dataFolder, 'work');
  }

  async prepare(): Promise<void> {
    await mkdir(this.workFolder, { recursive: true });
    // The folder is emptied instead of replaced, because a full disk may have no space for a new one.
    for (const left of await readdir(this.workFolder)) {
      await rm(join(this.workFolder, left), { recursive: true, force: true });
    }
    for (const root of ROOTS) await mkdir(join(this.rootsFolder, root), { recursive: true });
  }

  /** The real path of a virtual one. The file needn't exist. Links must not lead out of the root folders. */
  async real(path: Path): Promise<string> {
    const plain = normalisePath(path);
    const root = plain.split('/')[1] ?? '';
    if (!ROOTS.includes(root)) throw new Error(`${path} is outside the app's folders`);
    const wanted = join(this.rootsFolder, ...plain.split('/'));
    // The data folder may be on a disk that was removed.
    const home = await realpath(join(this.rootsFolder, root)).catch((error) => {
      throw fileError(error, root);
    });
    const found = await realExisting(wanted).catch((error) => {
      throw fileError(error, plain);
    });
    if (found !== home && !found.startsWith(home + sep)) throw new Error(`${path} is outside the app's folders`);
    return found;
  }

  /** The real path of an existing file. */
  async realFile(path: Path): Promise<string> {
    const real = await this.real(path);
    await access(real).catch((error) => {
      throw fileError(error, path);
    });
    return real;
  }

  /** Like `real`, but not for the root folders themselves. Used for writing, moving and deleting. */
  async realBelowRoot(path: Path): Promise<string> {
    if (normalisePath(path).split('/').length < 3) throw new Error(`${path} is one of the app's own folders`);
    return this.real(path);
  }

  /** The real path of a file that is only read. Accepts addresses in the shared storage. */
  async realSource(source: Source): Promise<string> {
    return source.startsWith('content://') ? this.sharedStorage(source) : this.real(source);
  }

  /** A new path for a temporary file or folder. */
  temporary(): string {
    return join(this.workFolder, randomUUID());
  }

  /** Syncs a temporary file and moves it to its target, whose folder must exist. Deletes it on failure. */
  async commit(temporary: string, target: string): Promise<void> {
    await this.moveIntoPlace(temporary, target).catch(async (error) => {
      await rm(temporary, { recursive: true, force: true });
      throw error;
    });
  }

  /** Like `commit`, but keeps the temporary file on failure. */
  async moveIntoPlace(temporary: string, target: string): Promise<void> {
    try {
      const file = await open(temporary, 'r+');
      await file.sync().finally(() => file.close());
      await rename(temporary, target);
    } catch (error) {
      throw fileError(error, this.appPath(dirname(target)));
    }
    await syncFolder(dirname(target));
    this.onCommitted(target);
  }

  /** The virtual path of a real one. */
  appPath(real: string): string {
    return real.startsWith(this.rootsFolder + sep) ? real.slice(this.rootsFolder.length).replaceAll(sep, '/') : real;
  }

  /** Names found in a real folder, sorted. */
  async sortedNames(folder: string): Promise<string[]> {
    return (await readdir(folder)).sort();
  }
}

/** "file:///documents//a/" becomes "/documents/a". Nothing is decoded. */
export function normalisePath(path: Path): string {
  const bare = path.startsWith('file://') ? path.slice('file://'.length) : path;
  if (!bare.startsWith('/') || bare.includes('\0')) throw new Error(`${path} is not a path of this phone`);
  if (bare.split('/').includes('..')) throw new Error(`${path} is outside the app's folders`);
  const plain = posix.normalize(bare);
  return plain.length > 1 && plain.endsWith('/') ? plain.slice(0, -1) : plain;
}

/** Returns the name if it is valid as a file name. Throws otherwise. */
export function checkFileName(name: string): string {
  if (!name || name === '.' || name === '..' || /[/\\\0]/.test(name)) throw new Error(`"${name}" is not a file name`);
  return name;
}

/**
 * Replaces the system's errors, such as "ENOENT …", with readable ones. The app checks for some of these texts. `path` is
 * the virtual path, because the system's message contains the real one. Other errors are returned as they are.
 */
export function fileError(error: unknown, path: string): Error {
  const { code, syscall, message = '' } = (error ?? {}) as Partial<NodeJS.ErrnoException>;
  if (code === 'ENOENT' || code === 'ENOTDIR') return new Error(`${basename(path)} does not exist`);
  if (code === 'ENOSPC' || code === 'EDQUOT') return new Error('No space left');
  // "EISDIR: illegal operation on a directory, open '/home/…'"
  const reason = syscall && /^[A-Z0-9]+: ([^,]+)/.exec(message)?.[1];
  if (reason) return new Error(`${path.replace(/^file:\/\//, '')}: ${reason}`);
  return error instanceof Error ? error : new Error(String(error));
}

/** Resolves the links of the part that exists and keeps the rest. */
async function realExisting(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || dirname(path) === path) throw error;
    // Writing to a dangling link would create a file at its target.
    const isLink = await lstat(path).then(
      (found) => found.isSymbolicLink(),
      () => false,
    );
    if (isLink) throw new Error(`${basename(path)} is a link that leads nowhere`);
    return join(await realExisting(dirname(path)), basename(path));
  }
}

async function syncFolder(folder: string): Promise<void> {
  if (process.platform === 'win32') return;
  const handle = await open(folder, 'r');
  await handle.sync().finally(() => handle.close());
}
