import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { basename, extname, join, sep } from 'node:path';
import type { PickedFile } from '../../ports/documents.ts';
import { Emitter, type Events } from '../../ports/events.ts';
import type { DeviceContext } from '../context.ts';
import { checkFileName, fileError } from './AppPaths.ts';
import { savedState } from './savedState.ts';

export const DOWNLOADS_FOLDER = 'content://shared/Downloads';

/**
 * The phone's shared storage. Its documents are identified by address. Some are copies of files that the app has saved,
 * others are the user's own files. The event `saved` is sent when a copy is complete.
 */
export interface SharedStorage extends Events<{ saved: { name: string; uri: string } }> {
  /** Creates an empty document. */
  create(folder: string, name: string): Promise<string>;
  /** Creates a document from a temporary file. */
  save(folder: string, name: string, temporary: string): Promise<string>;
  /** Returns the address of a file on this machine. The same file always has the same address. */
  link(path: string): Promise<PickedFile>;
  real(address: string): Promise<string>;
  /** Makes the address valid after restarts too. */
  keep(address: string): Promise<void>;
  letGo(address: string): Promise<void>;
  /** Deletes a copy that the app saved, unless `keep` was called for it. */
  discard(address: string): Promise<void>;
  /** All copies that the app has saved since the start. */
  saved(): Promise<PickedFile[]>;
}

export async function createSharedStorage(context: DeviceContext): Promise<SharedStorage> {
  const { appPaths, config } = context;
  const folder = join(config.dataFolder, 'shared');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const kept = await savedState<Record<string, string>>(context, 'documents', {}, (paths) =>
    Object.values(paths).every((path) => typeof path === 'string'),
  );
  /** Real paths by address. */
  const documents = new Map(Object.entries(kept.value));
  const created = new Map<string, string>();
  const events = new Emitter<{ saved: { name: string; uri: string } }>();
  const clearing = clear(folder, new Set(documents.values()));
  context.onClose(async () => {
    await clearing;
    await clear(folder, new Set(Object.values(kept.value)));
  });

  const real = async (address: string) => {
    const path = documents.get(address);
    if (!path) throw new Error(`${documentName(address)} does not exist`);
    return path;
  };
  appPaths.sharedStorage = real;
  appPaths.onCommitted = (path) => {
    const uri = created.get(path);
    if (uri) events.emit('saved', { name: documentName(uri), uri });
  };

  const create = async (parent: string, name: string) => {
    if (!/^content:\/\/shared\/[^/]+$/.test(parent)) throw new Error(`${parent} is not a folder of this phone`);
    const id = randomUUID();
    const path = join(folder, id + plainExtension(name));
    const address = `${parent}/${id}/${encodeURIComponent(checkFileName(name))}`;
    await writeFile(path, '', { mode: 0o600 }).catch((error) => {
      throw fileError(error, name);
    });
    documents.set(address, path);
    created.set(path, address);
    return address;
  };

  return {
    on: (event, listener) => events.on(event, listener),
    real,
    create,
    async save(parent, name, temporary) {
      const address = await create(parent, name);
      await appPaths.commit(temporary, await real(address));
      return address;
    },
    async link(given) {
      const path = await realpath(given).catch((error) => {
        throw fileError(error, given);
      });
      const { size } = await fileFacts(path);
      if (path.startsWith((await realpath(config.dataFolder)) + sep)) {
        throw new Error(`${basename(path)} belongs to Veyra itself`);
      }
      const name = basename(given);
      const id = createHash('sha256').update(path).digest('hex').slice(0, 16);
      const uri = `content://linked/${id}/${encodeURIComponent(name)}`;
      documents.set(uri, path);
      return { name, uri, size };
    },
    async keep(address) {
      kept.value[address] = await real(address);
      await kept.save();
    },
    async letGo(address) {
      delete kept.value[address];
      await kept.save();
    },
    async discard(address) {
      const path = documents.get(address);
      if (!path || !created.has(path) || kept.value[address]) return;
      documents.delete(address);
      created.delete(path);
      await rm(path, { force: true });
    },
    async saved() {
      const found = [...created].map(async ([path, uri]) => ({
        name: documentName(uri),
        uri,
        size: (await fileFacts(path)).size,
      }));
      return Promise.all(found);
    },
  };
}

export function documentName(address: string): string {
  const last = address.split('/').at(-1) ?? '';
  try {
    return decodeURIComponent(last);
  } catch {
    return last;
  }
}

/** The extension, such as ".png" of "My picture.png". Empty if it has unusual characters. */
export function plainExtension(name: string): string {
  const extension = extname(name);
  return /^\.[A-Za-z0-9]{1,12}$/.test(extension) ? extension : '';
}

async function fileFacts(path: string) {
  const found = await stat(path).catch((error) => {
    throw fileError(error, path);
  });
  if (!found.isFile()) throw new Error(`${basename(path)} is not a file`);
  return found;
}

/** Deletes the copies that the user has downloaded by now: one may be a backup. */
async function clear(folder: string, kept: Set<string>): Promise<void> {
  const paths = (await readdir(folder).catch(() => [])).map((name) => join(folder, name));
  await Promise.all(paths.filter((path) => !kept.has(path)).map((path) => rm(path, { recursive: true, force: true })));
}
