import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { dirname } from '../utils/paths.ts';
import { discardArchive } from './downloadSources.ts';
import { fetchArchive } from './fetchArchive.ts';
import { unpackArchive } from './unpackArchive.ts';

export interface FetchedFolder {
  /** The archive's name. */
  archive: string;
  folder: string;
  /** Without these it is of no use. */
  files: readonly string[];
  /** How the user knows it. */
  title: string;
  /** In bytes, where it is known before the download begins. */
  size?: number;
}

interface FolderDownload extends Pick<FetchedFolder, 'archive' | 'title'> {
  /** Bytes; the total is 0 as long as nobody knows it. */
  done: number;
  total: number;
  isUnpacking: boolean;
  cancel(): void;
}

/** Archives that become a folder each, while the user does something else. */
export class FolderDownloads {
  readonly state = createStore<{ running: readonly FolderDownload[] }>(() => ({ running: [] }));
  private readonly results = new Map<string, Promise<boolean>>();

  /** False: the user has cancelled it. Nothing stands in the folder's place before it is whole. */
  fetch(wanted: FetchedFolder): Promise<boolean> {
    const { archive } = wanted;
    const result = this.results.get(archive) ?? this.run(wanted).finally(() => this.results.delete(archive));
    this.results.set(archive, result);
    return result;
  }

  private async run(wanted: FetchedFolder): Promise<boolean> {
    const { archive, title, size = 0 } = wanted;
    const stopping = new AbortController();
    const first = { archive, title, done: 0, total: size, isUnpacking: false, cancel: () => stopping.abort() };
    this.state.setState(({ running }) => ({ running: [...running, first] }));
    await phone.awake.hold(archive);
    try {
      await this.fetchAndPlace(wanted, stopping.signal);
      return true;
    } catch (error) {
      if (!stopping.signal.aborted) throw error;
      await discardArchive(archive, TEMPORARY);
      return false;
    } finally {
      this.state.setState(({ running }) => ({ running: running.filter((one) => one.archive !== archive) }));
      await phone.awake.release(archive);
    }
  }

  private async fetchAndPlace(wanted: FetchedFolder, signal: AbortSignal): Promise<void> {
    const { archive, folder, files, title, size = 0 } = wanted;
    const show = (changes: Partial<FolderDownload>) =>
      this.state.setState(({ running }) => ({
        running: running.map((one) => (one.archive === archive ? { ...one, ...changes } : one)),
      }));
    // Of several files only those that have begun are counted.
    const onProgress = (done: number, total: number) => show({ done, total: Math.max(total, size) });
    await fetchArchive(archive, onProgress, signal);
    show({ isUnpacking: true });
    const unpacked = `${TEMPORARY}/${archive}.unpacked`;
    await phone.files.delete(unpacked);
    await unpackArchive(archive, unpacked, TEMPORARY);
    const isWhole = await hasFiles(unpacked, files);
    if (!isWhole || signal.aborted) {
      await Promise.all([phone.files.delete(unpacked), discardArchive(archive, TEMPORARY)]);
      throw new Error(`${title} was published without some of its files.`);
    }
    await phone.files.makeFolder(dirname(folder));
    await phone.files.move(unpacked, folder);
    await discardArchive(archive, TEMPORARY).catch(console.warn);
  }
}

/** The app's one. */
export const folderDownloads = new FolderDownloads();

export async function hasFiles(folder: string, files: readonly string[]): Promise<boolean> {
  return (await Promise.all(files.map((file) => phone.files.exists(`${folder}/${file}`)))).every(Boolean);
}
