import type { Source } from './paths.ts';

export interface VeyraPdfParser {
  /** Page by page. Scanned pages give no text. */
  extractText(source: Source, onProgress?: (fraction: number) => void): Promise<string>;
}
