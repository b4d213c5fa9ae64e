import type { SDModel } from '../../models/SDModels.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import type { SDSettings } from './SDSettings.ts';

/** One picture, whoever makes it. */
export interface PaintOrder {
  model: SDModel;
  prompt: string;
  settings: SDSettings;
  /** Whom it may show. Nobody for pictures from the user's own words alone. */
  characters: readonly Described[];
  onProgress: (status: string) => void;
  signal: AbortSignal | undefined;
}
