import type { Path, Source } from './paths.ts';

export interface VeyraNativeUtils {
  /** The intent that opened this page. Returned only once. "processText" comes with the selected text. */
  getIntent(): Promise<{ action: string; text: string } | null>;
  copyFile(source: Source, target: Source, onProgress?: (fraction: number) => void): Promise<void>;
  getContentUriMetadata(uri: string): Promise<{ _display_name?: string; _size?: number }>;
  takePersistableUriPermission(uri: string): Promise<void>;
  releasePersistableUriPermission(uri: string): Promise<void>;
  androidCopyFileToSafDirectory(path: Path, folderUri: string): Promise<void>;
  /** Null if there is no such chunk. */
  readPngTextChunk(source: Source, keyword: string): Promise<string | null>;
  modifyPngTextChunk(source: Path, target: Path, keyword: string, text: string): Promise<void>;
  convertJPG2PNG(source: Path, target: Path): Promise<void>;
  startLogCat(): Promise<void>;
  forceRestart(): Promise<void>;
  /**
   * Runs a script in a sandbox and returns what it printed. Throws the script's error. The signal stops it. An empty
   * script only prepares the interpreter for the next one.
   */
  execPython(code: string, signal?: AbortSignal): Promise<string>;
  /** Installs a package in pure Python and its dependencies. Returns a report. The signal stops the download. */
  installPipPackage(name: string, signal?: AbortSignal): Promise<string>;
  checkNotificationPermission(): Promise<boolean>;
  requestNotificationPermission(): Promise<void>;
}
