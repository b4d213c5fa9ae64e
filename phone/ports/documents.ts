import type { Source } from './paths.ts';

export interface PickedFile {
  /** The file's own name: outside input, never a path unchecked. */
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
   * `types`: media types, or endings such as ".gguf". Without `copy` the address stands for the file where it lies, and
   * only endings narrow the choice.
   */
  pick(options?: { types?: string[]; multiple?: boolean; copy?: boolean }): Promise<Picked>;
  requestFolder(): Promise<{ granted: boolean; uri: string }>;
  createFile(folderUri: string, name: string, type: string): Promise<string>;
}
