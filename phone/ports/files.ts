import type { Bytes, Path, Source } from './paths.ts';

export interface FileEntry {
  name: string;
  path: Path;
  isFile: boolean;
  isFolder: boolean;
  /** In bytes. */
  size: number;
  /** Milliseconds since the epoch. */
  modified: number;
}

export interface Files {
  exists(path: Path): Promise<boolean>;
  stat(path: Path): Promise<Omit<FileEntry, 'name' | 'path'>>;
  /** Sorted by name. Doesn't include the contents of subfolders. */
  list(folder: Path): Promise<FileEntry[]>;
  folderSize(path: Path): Promise<number>;
  makeFolder(path: Path): Promise<void>;
  readText(path: Path): Promise<string>;
  writeText(path: Path, text: string): Promise<void>;
  appendText(path: Path, text: string): Promise<void>;
  /** Reads at most `most` bytes, starting at `from`. */
  readBytes(source: Source, most?: number, from?: number): Promise<Bytes>;
  writeBytes(path: Path, bytes: Bytes): Promise<void>;
  readBase64(source: Source): Promise<string>;
  writeBase64(target: Source, text: string): Promise<void>;
  copy(source: Source, target: Path, onProgress?: (fraction: number) => void): Promise<void>;
  move(from: Path, to: Path): Promise<void>;
  /** Deletes folders with their contents. Does nothing if the path doesn't exist. */
  delete(path: Path): Promise<void>;
  sha256(path: Path): Promise<string>;
  /** A URL for the browser. It is only valid until the device restarts, so never store it. */
  url(source: Source): Promise<string>;
  readAsset(name: string): Promise<Bytes>;
  copyAsset(name: string, target: Path): Promise<void>;
}
