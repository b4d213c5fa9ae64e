import type { Source } from './paths.ts';

export interface VeyraPdfParser {
  /** The text of all pages. Scanned pages contain none. */
  extractText(source: Source, onProgress?: (fraction: number) => void): Promise<string>;
}
