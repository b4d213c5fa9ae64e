import type { Path, Source } from './paths.ts';

export interface VeyraNativeUtils {
  /** What opened this page, given once; "processText" comes with the selected text. */
  getIntent(): Promise<{ action: string; text: string } | null>;
  copyFile(source: Source, target: Source, onProgress?: (fraction: number) => void): Promise<void>;
  getContentUriMetadata(uri: string): Promise<{ _display_name?: string; _size?: number }>;
  takePersistableUriPermission(uri: string): Promise<void>;
  releasePersistableUriPermission(uri: string): Promise<void>;
  androidCopyFileToSafDirectory(path: Path, folderUri: string): Promise<void>;
  /** Null when the keyword names nothing. */
  readPngTextChunk(source: Source, keyword: string): Promise<string | null>;
  /** Null removes what the keyword names. */
  modifyPngTextChunk(source: Path, target: Path, keyword: string, text: string | null): Promise<void>;
  convertJPG2PNG(source: Path, target: Path): Promise<void>;
  startLogCat(): Promise<void>;
  forceRestart(): Promise<void>;
  /**
   * What the script printed; fails with the error that it ended with. It can harm nothing, and the signal ends it. A
   * blank script only makes the next one start at once.
   */
  execPython(code: string, signal?: AbortSignal): Promise<string>;
  /** Installs a package in pure Python with whatever it needs. Gives the installer's report. */
  installPipPackage(name: string): Promise<string>;
  checkNotificationPermission(): Promise<boolean>;
  requestNotificationPermission(): Promise<void>;
}
