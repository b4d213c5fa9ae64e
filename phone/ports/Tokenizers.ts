import type { Path } from './paths.ts';

/** Texts as a model reads them, by the model's tokenizer file. The marks of start and end are among the numbers. */
export interface Tokenizers {
  tokenizeBgeM3(tokenizerFile: Path, text: string): Promise<number[]>;
  tokenizeBgeSmallEn(tokenizerFile: Path, text: string): Promise<number[]>;
  tokenizeRoberta(tokenizerFile: Path, text: string): Promise<number[]>;
  /** The pieces' numbers alone, as the SentencePiece file counts them. */
  tokenizeSentencePiece(modelPath: Path, text: string): Promise<number[]>;
}
