/*
 * Lists the machine's folders for the page's picker, links or stores chosen files and offers the
 * app's saved files for download. Listings pass through one inner function, which remembers the
 * folder for the next time. A saved file takes another path: shared storage reports it, it waits
 * in a list until someone listens, then it is emitted and deleted an hour later.
 */
import { readdir, realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Documents } from '../ports/documents.ts';
import type { DocumentsPageSide, MachineFolder } from '../ports/pageSide.ts';
import type { DeviceContext } from './context.ts';
import { fileError } from './shared/AppPaths.ts';
import { BufferedEmitter } from './shared/BufferedEmitter.ts';
import { receiveFile } from './shared/pickedFiles.ts';
import { savedState } from './shared/savedState.ts';
import { DOWNLOADS_FOLDER, type SharedStorage } from './shared/sharedStorage.ts';

/**
 * After this time the user has downloaded the document. It is then deleted, because it may be a backup with secrets.
 */
const DOWNLOADED_AFTER_MS = 3_600_000;

export async function createDocuments(
  context: DeviceContext,
  storage: SharedStorage,
): Promise<Documents & DocumentsPageSide> {
  // Kept across restarts. The folder is undefined until a first listing has succeeded.
  const chooser = await savedState<{ folder?: string }>(context, 'chooser', {});
  /** Documents that were saved while no page was connected. */
  let unoffered: { name: string; uri: string }[] = [];
  const offer = () => {
    // Without a listener the documents stay in the list, so the hour before deletion begins only
    // when someone can download them.
    if (!events.hasListeners('saved')) return;
    // The list is emptied before the loop. If a listener causes another save, that document goes
    // into the new list and none is offered twice.
    const documents = unoffered;
    unoffered = [];
    for (const document of documents) {
      events.emit('saved', document);
      // unref lets the process end without waiting out the hour. A discard that fails is only
      // logged, as nobody is waiting for it.
      setTimeout(() => storage.discard(document.uri).catch(console.warn), DOWNLOADED_AFTER_MS).unref();
    }
  };
  // offer uses this constant, so it must not run earlier. That is why the storage is listened to
  // only afterwards.
  const events = new BufferedEmitter<{ saved: { name: string; uri: string } }>(offer);
  storage.on('saved', (document) => {
    unoffered.push(document);
    offer();
  });

  // A folder is remembered only after its listing succeeded, and by its resolved path. The save
  // isn't awaited: if it fails, the next start forgets the folder, but the user still gets the
  // listing.
  const folders = async (path: string, types: string[]) => {
    const found = await listFolder(path, types);
    chooser.value.folder = found.path;
    chooser.save().catch((error) => console.warn('The chosen folder is not remembered:', error));
    return found;
  };

  return {
    on: (event, listener) => events.on(event, listener),
    // The page shows the picker. Without a page nothing is picked.
    pick: async () => ({ cancelled: true, files: [] }),
    async requestFolder() {
      // No stored answer counts as consent. Refusal gives an empty address.
      const granted = context.permissionAnswers.get('folder') ?? true;
      return { granted, uri: granted ? DOWNLOADS_FOLDER : '' };
    },
    createFile: (folderUri, name) => storage.create(folderUri, name),
    // The error of a given path reaches the caller; only the remembered folder falls back to home.
    // The fallback is then remembered in its place, so a disk that is connected again later isn't
    // returned to by itself.
    async folders(path, types = []) {
      const last = chooser.value.folder;
      // The last folder may be deleted or on a disk that isn't connected.
      if (!path && last) return folders(last, types).catch(() => folders(homedir(), types));
      return folders(path ?? homedir(), types);
    },
    linked: (path) => storage.link(path),
    received: (name, bytes) => receiveFile(context.appPaths, name, bytes),
  };
}

/** Stands for the list of drives on Windows. */
const DRIVES = '\\';

/**
 * Tries A: to Z: and drops the letters without a drive. The empty name makes entryOf return the
 * bare root, such as C:\, whose first two characters become the name C:.
 */
async function listDrives(): Promise<MachineFolder> {
  const letters = Array.from({ length: 26 }, (_, index) => String.fromCharCode(65 + index));
  const entries = await Promise.all(letters.map((letter) => entryOf(`${letter}:\\`, '')));
  const drives = entries.filter((entry) => entry !== undefined);
  return { path: DRIVES, parent: null, entries: drives.map((drive) => ({ ...drive, name: drive.path.slice(0, 2) })) };
}

async function listFolder(given: string, types: string[]): Promise<MachineFolder> {
  // Elsewhere a backslash is an ordinary character in a file name, so the platform has to be
  // checked as well.
  if (process.platform === 'win32' && given === DRIVES) return listDrives();
  // Resolving comes first, so that the parent is the real one: a link /a to /b/c is listed as /b/c
  // with the parent /b.
  const path = await realpath(given).catch((error) => {
    throw fileError(error, given);
  });
  const names = await readdir(path).catch((error) => {
    throw fileError(error, path);
  });
  const found = await Promise.all(names.map((name) => entryOf(path, name)));
  const isFitting = (entry: Entry) => entry.isFolder || fits(entry.name, types);
  const entries = found.filter((entry) => entry !== undefined && isFitting(entry)) as Entry[];
  // The parent of a root is the root itself. Going up from C:\ therefore leads to the list of
  // drives, and from / to null, which ends the climb.
  const above = dirname(path);
  const top = process.platform === 'win32' ? DRIVES : null;
  return { path, parent: above === path ? top : above, entries: entries.sort(byKindThenName) };
}

/** Compares the extension. Media types can't be compared with a file name, so they accept every file. */
function fits(name: string, types: string[]): boolean {
  const endings = types.filter((type) => type.startsWith('.'));
  return endings.length < types.length || !types.length || endings.some((ending) => hasEnding(name, ending));
}

/**
 * Compares the end of the name, not its last extension, so .tar.gz works too.
 */
const hasEnding = (name: string, ending: string) => name.toLowerCase().endsWith(ending.toLowerCase());

/**
 * Sorts part2 before part10 and ignores case and accents, in the locale of the process.
 */
const alphabet = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

type Entry = MachineFolder['entries'][number];

/** Undefined for broken links and for special files. */
async function entryOf(folder: string, name: string): Promise<Entry | undefined> {
  const path = join(folder, name);
  // stat follows links, so a link to a folder counts as a folder. One entry that can't be read
  // drops out without failing the whole listing.
  const found = await stat(path).catch(() => undefined);
  // Both halves are also true when stat failed, so found is defined below this line.
  if (!found?.isFile() && !found?.isDirectory()) return undefined;
  return { name, path, isFolder: found.isDirectory(), size: found.isFile() ? found.size : 0 };
}

/**
 * Each term counts only if those before it are 0. Hidden names come last, even folders: models,
 * a.txt, .git, .env, where models and .git are folders.
 */
function byKindThenName(a: Entry, b: Entry): number {
  const isHidden = (entry: Entry) => Number(entry.name.startsWith('.'));
  return isHidden(a) - isHidden(b) || Number(b.isFolder) - Number(a.isFolder) || alphabet.compare(a.name, b.name);
}
