import type { SDModel } from '../../models/SDModels.ts';
import type { SDSettings } from './SDSettings.ts';

/** One picture, whoever makes it. */
export interface PaintOrder {
  model: SDModel;
  /** With its prefix. */
  prompt: string;
  settings: SDSettings;
  onProgress: (status: string) => void;
  signal: AbortSignal | undefined;
}
