import type { SDModel } from '../../models/SDModels.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import type { SDSettings } from './SDSettings.ts';

/** Everything that is needed to generate one picture. */
export interface GenerationRequest {
  model: SDModel;
  prompt: string;
  settings: SDSettings;
  /** The characters that it may show. Empty for pictures from the user's own prompt. */
  characters: readonly Described[];
  onProgress: (status: string) => void;
  signal: AbortSignal | undefined;
}
