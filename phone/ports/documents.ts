import type { Source } from './paths.ts';

export interface PickedFile {
  /** The original name of the file. It comes from outside and must not be used as a path. */
  name: string;
  uri: Source;
  size: number;
}

export interface Picked {
  cancelled: boolean;
  files: PickedFile[];
}

export interface Documents {
  /**
   * `types` are media types, or extensions such as ".gguf". With `copy: false`, the returned address refers to the
   * original file, and only extensions are supported.
   */
  pick(options?: { types?: string[]; multiple?: boolean; copy?: boolean }): Promise<Picked>;
  requestFolder(): Promise<{ granted: boolean; uri: string }>;
  createFile(folderUri: string, name: string, type: string): Promise<string>;
}
