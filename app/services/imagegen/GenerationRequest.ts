import type { SDModel } from '../../models/SDModels.ts';
import type { Described } from '../characters/safeguard/minors.ts';
import type { SDSettings } from './SDSettings.ts';

/** Whom a picture may show. */
export interface Shown {
  /** The characters by their current cards. Models for adults only paint them if the card states an adult age. */
  characters: readonly Described[];
  /** Others, such as the user's persona. They need no stated age, but must not be under 18 either. */
  others: readonly Described[];
  /** The complete text from which the prompt was made: a shortened one may have lost the ages. */
  story: string;
}

/** For pictures from the user's own prompt. */
export const NOBODY: Shown = { characters: [], others: [], story: '' };

/** Everything that is needed to generate one picture. */
export interface GenerationRequest {
  model: SDModel;
  prompt: string;
  settings: SDSettings;
  shown: Shown;
  onProgress: (status: string) => void;
  signal: AbortSignal | undefined;
}
