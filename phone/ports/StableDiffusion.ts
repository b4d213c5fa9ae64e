import type { Path } from './places.ts';

export interface StableDiffusion {
  /** Names of the chips whose neural processor this phone offers. */
  sdQnnGetSocs(libraryPath: Path): Promise<string[]>;
}
