import type { Path, Source } from './places.ts';

export interface VeyraNativeUtils {
  /** What opened this page, given once; "processText" comes with the selected text. */
  getIntent(): Promise<{ action: string; text: string } | null>;
  copyFile(source: Source, target: Source, onProgress?: (fraction: number) => void): Promise<void>;
  getContentUriMetadata(uri: string): Promise<{ _display_name?: string; _size?: number }>;
  takePersistableUriPermission(uri: string): Promise<void>;
  releasePersistableUriPermission(uri: string): Promise<void>;
  androidCopyFileToSafDirectory(path: Path, folderUri: string): Promise<void>;
  /** Null removes what the keyword names. */
  modifyPngTextChunk(source: Path, target: Path, keyword: string, text: string | null): Promise<void>;
  convertJPG2PNG(source: Path, target: Path): Promise<void>;
  startLogCat(): Promise<void>;
  forceRestart(): Promise<void>;
  checkNotificationPermission(): Promise<boolean>;
  requestNotificationPermission(): Promise<void>;
}
