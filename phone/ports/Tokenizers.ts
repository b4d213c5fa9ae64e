import type { Path } from './paths.ts';

/** Converts texts to token ids with a model's tokenizer file. Includes the start and end tokens. */
export interface Tokenizers {
  tokenizeBgeM3(tokenizerFile: Path, text: string): Promise<number[]>;
  tokenizeBgeSmallEn(tokenizerFile: Path, text: string): Promise<number[]>;
  tokenizeRoberta(tokenizerFile: Path, text: string): Promise<number[]>;
  /** The ids from the SentencePiece file, without start and end tokens. */
  tokenizeSentencePiece(modelPath: Path, text: string): Promise<number[]>;
}
