import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { dirname } from '../utils/paths.ts';
import { discardArchive } from './downloadSources.ts';
import { fetchArchive } from './fetchArchive.ts';
import { unpackArchive } from './unpackArchive.ts';

export interface FetchedFolder {
  /** Name of the archive. */
  archive: string;
  folder: string;
  /** Files that the folder must contain. */
  files: readonly string[];
  /** Title for the user. */
  title: string;
  /** Size in bytes, if it is known before the download. */
  size?: number;
}

interface FolderDownload extends Pick<FetchedFolder, 'archive' | 'title'> {
  /** In bytes. `total` is 0 until it is known. */
  done: number;
  total: number;
  isUnpacking: boolean;
  cancel(): void;
}

/** Downloads archives in the background, and unpacks each into a folder. */
export class FolderDownloads {
  readonly state = createStore<{ running: readonly FolderDownload[] }>(() => ({ running: [] }));
  private readonly results = new Map<string, Promise<boolean>>();

  /** Returns false if the user cancels. The folder appears only when it is complete. */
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
      await this.downloadAndUnpack(wanted, stopping.signal);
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

  private async downloadAndUnpack(wanted: FetchedFolder, signal: AbortSignal): Promise<void> {
    const { archive, folder, files, title, size = 0 } = wanted;
    const show = (changes: Partial<FolderDownload>) =>
      this.state.setState(({ running }) => ({
        running: running.map((one) => (one.archive === archive ? { ...one, ...changes } : one)),
      }));
    // If there are several files, `total` contains only those that have started.
    const onProgress = (done: number, total: number) => show({ done, total: Math.max(total, size) });
    await fetchArchive(archive, onProgress, signal);
    show({ isUnpacking: true });
    const unpacked = `${TEMPORARY}/${archive}.unpacked`;
    await phone.files.delete(unpacked);
    await unpackArchive(archive, unpacked, TEMPORARY);
    const isComplete = await hasFiles(unpacked, files);
    if (!isComplete || signal.aborted) {
      await Promise.all([phone.files.delete(unpacked), discardArchive(archive, TEMPORARY)]);
      throw new Error(t('{{title}} was published without some of its files.', { title }));
    }
    await phone.files.makeFolder(dirname(folder));
    await phone.files.move(unpacked, folder);
    await discardArchive(archive, TEMPORARY).catch(console.warn);
  }
}

/** Shared by the whole app. */
export const folderDownloads = new FolderDownloads();

export async function hasFiles(folder: string, files: readonly string[]): Promise<boolean> {
  return (await Promise.all(files.map((file) => phone.files.exists(`${folder}/${file}`)))).every(Boolean);
}
