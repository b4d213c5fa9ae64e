import type { Path } from './paths.ts';

/** Models that translate or summarise a text. The first call loads the model of a folder, which then stays loaded. */
export interface CTranslate2 {
  /** Loads a translator ahead of the first text. */
  load_opusmt(folder: Path): Promise<void>;
  translate_opusmt(folder: Path, sentence: string): Promise<string>;
  summarise_bart(folder: Path, text: string): Promise<string>;
  /** Frees a model after its running calls. Does nothing if it isn't loaded. The next call loads it again. */
  release_model(folder: Path): Promise<void>;
}
