import { createHash } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import { access, chmod, copyFile, lstat, mkdir, open, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { FileEntry, Files } from '../ports/files.ts';
import { inTurn } from '../ports/inTurn.ts';
import type { Source } from '../ports/paths.ts';
import type { DeviceContext } from './context.ts';
import { smallCopiesOf } from './images/smallCopies.ts';
import { fileError, normalisePath } from './shared/AppPaths.ts';
import { rename } from './shared/rename.ts';
import { watchGrowth } from './shared/watchGrowth.ts';

/**
 * Errors of `rename` if the target is a folder, or if a folder replaces a file. The target must be moved away first.
 */
const IN_THE_WAY = ['ENOTEMPTY', 'EEXIST', 'EISDIR', 'ENOTDIR', 'EPERM'];

export function createFiles({ config, appPaths, fileAddresses }: DeviceContext): Files {
  /** Changes to the same file run in the order of the calls. */
  const changeInTurn = async <Result>(source: Source, work: () => Promise<Result>) =>
    inTurn(isShared(source) ? source : join(config.dataFolder, normalisePath(source)), work);

  /** `write` fills a temporary file, which then replaces the target. */
  const grow = (target: Source, write: (temporary: string) => Promise<unknown>) =>
    changeInTurn(target, async () => {
      const real = isShared(target) ? await appPaths.sharedStorage(target) : await appPaths.realBelowRoot(target);
      const temporary = appPaths.temporary();
      try {
        await write(temporary);
      } catch (error) {
        await rm(temporary, { force: true });
        throw fileError(error, target);
      }
      await appPaths.commit(temporary, real);
    });

  /** `source` is the app's name for the file. It is used in errors. */
  const copy = async (from: string, source: string, target: string, onProgress?: (fraction: number) => void) => {
    await grow(target, (temporary) => read(source, () => copyWatched(from, temporary, onProgress)));
  };

  const deleteSmallCopies = async (path: string) => {
    await rm(await appPaths.real(smallCopiesOf(path)), { recursive: true, force: true });
  };

  const asset = (name: string) => {
    const path = join(config.assetsFolder, name);
    if (!path.startsWith(config.assetsFolder + sep)) throw new Error(`${name} does not exist`);
    return path;
  };

  return {
    async exists(path) {
      return access(await appPaths.real(path)).then(
        () => true,
        () => false,
      );
    },
    async stat(path) {
      const real = await appPaths.real(path);
      return facts(await read(path, () => stat(real)));
    },
    async list(folder) {
      const real = await appPaths.real(folder);
      const names = await read(folder, () => appPaths.sortedNames(real));
      const found = await Promise.all(names.map((name) => entry(real, normalisePath(folder), name)));
      return found.filter((file) => file !== undefined);
    },
    async folderSize(path) {
      const real = await appPaths.real(path);
      return read(path, () => sizeBelow(real));
    },
    async makeFolder(path) {
      const real = await appPaths.real(path);
      // The recursive call reports every error as a missing folder. The simple one reports the real cause.
      const make = () => mkdir(real, { recursive: true }).catch(() => mkdir(real));
      await read(path, make);
    },
    async readText(path) {
      const real = await appPaths.real(path);
      const text = await read(path, () => readFile(real, 'utf8'));
      // Removes the byte order mark that some editors write.
      return text.replace(/^\uFEFF/, '');
    },
    async writeText(path, text) {
      await grow(path, (temporary) => writeFile(temporary, text));
    },
    async appendText(path, text) {
      await changeInTurn(path, async () => {
        const real = await appPaths.realBelowRoot(path);
        await read(path, () => appendWhole(real, text));
      });
    },
    async readBytes(source, most, from = 0) {
      const real = await appPaths.realSource(source);
      return read(source, () => (most === undefined ? readFile(real) : readPart(real, most, from)));
    },
    async writeBytes(path, bytes) {
      await grow(path, (temporary) => writeFile(temporary, bytes));
    },
    async readBase64(source) {
      const real = await appPaths.realSource(source);
      return read(source, () => readFile(real, 'base64'));
    },
    async writeBase64(target, text) {
      await grow(target, (temporary) => writeFile(temporary, text, 'base64'));
    },
    async copy(source, target, onProgress) {
      await copy(await appPaths.realSource(source), source, target, onProgress);
    },
    async move(from, to) {
      await changeInTurn(to, async () => {
        const source = await appPaths.realBelowRoot(from);
        const target = await appPaths.realBelowRoot(to);
        await read(from, () => lstat(source));
        await rename(source, target).catch((error) => {
          if (!IN_THE_WAY.includes(error.code)) throw fileError(error, dirname(normalisePath(to)));
          return read(to, () => replaceFolder(source, target, appPaths.temporary()));
        });
        await deleteSmallCopies(from);
      });
    },
    async delete(path) {
      await changeInTurn(path, async () => {
        const real = await appPaths.realBelowRoot(path);
        // Renamed first, so that it disappears at once.
        const doomed = appPaths.temporary();
        await rename(real, doomed).catch(async (error) => {
          // On a full disk the file may not be renamable. It is then deleted directly.
          if (error.code !== 'ENOENT') await read(path, () => rm(real, { recursive: true, force: true }));
        });
        await rm(doomed, { recursive: true, force: true });
        await deleteSmallCopies(path);
      });
    },
    async sha256(path) {
      const real = await appPaths.real(path);
      const hash = createHash('sha256');
      await read(path, () => pipeline(createReadStream(real), hash));
      return hash.digest('hex');
    },
    async url(source) {
      const real = await appPaths.realSource(source);
      const { mtimeMs } = await read(source, () => stat(real));
      const place = isShared(source) ? `/shared/${encodeURIComponent(source)}` : encodePath(normalisePath(source));
      return `${fileAddresses.base}${place}?${Math.round(mtimeMs)}`;
    },
    async readAsset(name) {
      return read(name, () => readFile(asset(name)));
    },
    async copyAsset(name, target) {
      await copy(asset(name), name, target);
    },
  };
}

const encodePath = (path: string) => path.split('/').map(encodeURIComponent).join('/');

const isShared = (source: Source) => source.startsWith('content://');

/** Restores the old target when the move fails. */
async function replaceFolder(source: string, target: string, aside: string): Promise<void> {
  await rename(target, aside);
  try {
    await rename(source, target);
  } catch (error) {
    await rename(aside, target);
    throw error;
  }
  await rm(aside, { recursive: true, force: true });
}

async function read<Result>(source: Source, action: () => Promise<Result>): Promise<Result> {
  try {
    return await action();
  } catch (error) {
    throw fileError(error, source);
  }
}

/** Appends all of the text or nothing, even if the disk becomes full. */
async function appendWhole(path: string, text: string): Promise<void> {
  const before = await stat(path).catch(() => undefined);
  const file = await open(path, 'a');
  try {
    await file.appendFile(text);
  } catch (error) {
    await (before ? file.truncate(before.size) : rm(path, { force: true }));
    throw error;
  } finally {
    await file.close();
  }
}

async function readPart(path: string, length: number, from: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const most = Math.max(0, Math.min(length, (await file.stat()).size - from));
    const { buffer, bytesRead } = await file.read(Buffer.alloc(most), 0, most, from);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

function facts(found: { isFile(): boolean; isDirectory(): boolean; size: number; mtimeMs: number }) {
  return {
    isFile: found.isFile(),
    isFolder: found.isDirectory(),
    size: found.size,
    modified: Math.round(found.mtimeMs),
  };
}

/** Undefined for links and for files that were just deleted. */
async function entry(real: string, folder: string, name: string): Promise<FileEntry | undefined> {
  const found = await lstat(join(real, name)).catch(() => undefined);
  if (!found || found.isSymbolicLink()) return undefined;
  return { name, path: `${folder}/${name}`, ...facts(found) };
}

async function sizeBelow(folder: string): Promise<number> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries.filter((found) => found.isFile());
  const sizes = await Promise.all(
    files.map((file) =>
      lstat(join(file.parentPath, file.name)).then(
        (found) => found.size,
        () => 0,
      ),
    ),
  );
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** Lets the system copy the file, which is several times faster than a stream. */
async function copyWatched(from: string, to: string, onProgress?: (fraction: number) => void): Promise<void> {
  const stopWatching = watchGrowth(to, (await stat(from)).size, onProgress);
  try {
    await copyFile(from, to, constants.COPYFILE_FICLONE);
  } finally {
    stopWatching();
  }
  // The source may be read-only.
  await chmod(to, 0o600);
  onProgress?.(1);
}
