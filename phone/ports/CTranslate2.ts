import type { Path } from './paths.ts';

/** Models that write one text for another. The first call loads a folder's model; it stays for the next ones. */
export interface CTranslate2 {
  /** Done when the translator is ready, so that its first sentence needn't wait. */
  load_opusmt(folder: Path): Promise<void>;
  translate_opusmt(folder: Path, sentence: string): Promise<string>;
  summarise_bart(folder: Path, text: string): Promise<string>;
  /** Lets running calls end first. Harmless without a model; the next call loads it again. */
  release_model(folder: Path): Promise<void>;
}
