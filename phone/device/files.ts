import { createHash } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import {
  access,
  chmod,
  copyFile,
  lstat,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { FileEntry, Files } from '../ports/files.ts';
import type { Source } from '../ports/places.ts';
import type { DeviceContext } from './context.ts';
import { missing, plainPath } from './shared/places.ts';
import { watchGrowth } from './shared/watchGrowth.ts';

/** A file takes another's place in one step; a folder, or a file in a folder's place, needs room first. */
const IN_THE_WAY = ['ENOTEMPTY', 'EEXIST', 'EISDIR', 'ENOTDIR', 'EPERM'];

export function createFiles({ config, places, fileAddresses }: DeviceContext): Files {
  const inOrder = queues();

  /** Lets `write` grow a file out of sight, then puts it in its place: writes of one file in the order issued. */
  const grow = (target: Source, write: (growing: string) => Promise<unknown>) =>
    inOrder(target, async () => {
      const real = isShared(target) ? await places.sharedStorage(target) : await places.realBelowRoot(target);
      const growing = places.growing();
      try {
        await write(growing);
      } catch (error) {
        await rm(growing, { force: true });
        throw missing(error, target);
      }
      await places.settle(growing, real);
    });

  /** `source` is what the app calls the file. */
  const copy = async (from: string, source: string, target: string, onProgress?: (fraction: number) => void) => {
    await grow(target, (growing) => read(source, () => copyWatched(from, growing, onProgress)));
  };

  const asset = (name: string) => {
    const path = join(config.assetsFolder, name);
    if (!path.startsWith(config.assetsFolder + sep)) throw new Error(`${name} does not exist`);
    return path;
  };

  return {
    async exists(path) {
      return access(await places.real(path)).then(
        () => true,
        () => false,
      );
    },
    async stat(path) {
      const real = await places.real(path);
      return facts(await read(path, () => stat(real)));
    },
    async list(folder) {
      const real = await places.real(folder);
      const names = await read(folder, () => places.names(real));
      const found = await Promise.all(names.map((name) => entry(real, plainPath(folder), name)));
      return found.filter((file) => file !== undefined);
    },
    async folderSize(path) {
      const real = await places.real(path);
      return read(path, () => sizeBelow(real));
    },
    async makeFolder(path) {
      const real = await places.real(path);
      // Node calls every failure of such a call a missing folder; a plain one tells the cause.
      const make = () => mkdir(real, { recursive: true }).catch(() => mkdir(real));
      await read(path, make);
    },
    async readText(path) {
      const real = await places.real(path);
      const text = await read(path, () => readFile(real, 'utf8'));
      // Some editors begin a file with a mark that is no part of its text, and that no parser expects.
      return text.replace(/^\uFEFF/, '');
    },
    async writeText(path, text) {
      await grow(path, (growing) => writeFile(growing, text));
    },
    async appendText(path, text) {
      await inOrder(path, async () => {
        const real = await places.realBelowRoot(path);
        await read(path, () => appendWhole(real, text));
      });
    },
    async readBytes(source, first) {
      const real = await places.realSource(source);
      return read(source, () => (first === undefined ? readFile(real) : readStart(real, first)));
    },
    async writeBytes(path, bytes) {
      await grow(path, (growing) => writeFile(growing, bytes));
    },
    async readBase64(source) {
      const real = await places.realSource(source);
      return read(source, () => readFile(real, 'base64'));
    },
    async writeBase64(target, text) {
      await grow(target, (growing) => writeFile(growing, text, 'base64'));
    },
    async copy(source, target, onProgress) {
      await copy(await places.realSource(source), source, target, onProgress);
    },
    async move(from, to) {
      await inOrder(to, async () => {
        const source = await places.realBelowRoot(from);
        const target = await places.realBelowRoot(to);
        await read(from, () => lstat(source));
        await rename(source, target).catch((error) => {
          if (!IN_THE_WAY.includes(error.code)) throw missing(error, dirname(plainPath(to)));
          return read(to, () => replaceFolder(source, target, places.growing()));
        });
      });
    },
    async delete(path) {
      await inOrder(path, async () => {
        const real = await places.realBelowRoot(path);
        // Out of sight at once, however much there is to remove.
        const doomed = places.growing();
        await rename(real, doomed).catch(async (error) => {
          // A full disk may have no room for the new name.
          if (error.code !== 'ENOENT') await read(path, () => rm(real, { recursive: true, force: true }));
        });
        await rm(doomed, { recursive: true, force: true });
      });
    },
    async sha256(path) {
      const real = await places.real(path);
      const hash = createHash('sha256');
      await read(path, () => pipeline(createReadStream(real), hash));
      return hash.digest('hex');
    },
    async url(source) {
      const real = await places.realSource(source);
      const { mtimeMs } = await read(source, () => stat(real));
      const place = isShared(source) ? `/shared/${encodeURIComponent(source)}` : encodePath(plainPath(source));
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

/** Runs what concerns one file one after another, in the order asked for. */
function queues() {
  const last = new Map<string, Promise<unknown>>();
  return async <Result>(source: Source, work: () => Promise<Result>): Promise<Result> => {
    const file = isShared(source) ? source : plainPath(source);
    const turn = (last.get(file) ?? Promise.resolve()).then(work, work);
    last.set(file, turn);
    try {
      return await turn;
    } finally {
      if (last.get(file) === turn) last.delete(file);
    }
  };
}

/** What stands there comes back when the move fails. */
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
    throw missing(error, source);
  }
}

/** Whole or absent, also where the disk fills up on the way. */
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

async function readStart(path: string, length: number): Promise<Buffer> {
  const file = await open(path);
  try {
    const most = Math.min(length, (await file.stat()).size);
    const { buffer, bytesRead } = await file.read(Buffer.alloc(most), 0, most, 0);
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

/** Nothing for a link, or for a file that went meanwhile. */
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

/** The system copies, which is several times faster than passing every byte through here. */
async function copyWatched(from: string, to: string, onProgress?: (fraction: number) => void): Promise<void> {
  const stopWatching = watchGrowth(to, (await stat(from)).size, onProgress);
  try {
    await copyFile(from, to, constants.COPYFILE_FICLONE);
  } finally {
    stopWatching();
  }
  // The copy of a read-only file is the app's own.
  await chmod(to, 0o600);
  onProgress?.(1);
}
