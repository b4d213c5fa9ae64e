/**
 * Gives types to loading a SentencePiece model and encoding text.
 */
declare module '@agnai/sentencepiece-js' {
  export class SentencePieceProcessor {
    load(file: string): Promise<void>;
    encodePieces(text: string): string[];
    encodeIds(text: string): number[];
  }
}
