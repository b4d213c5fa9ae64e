import type { Events } from './events.ts';
import type { Path, Source } from './paths.ts';

export interface StableDiffusionEvents {
  /** `stepsMs`: what one step takes. */
  SD_PROGRESS: { step: number; totalSteps: number; stepsMs: number };
  /** The picture of a background run. */
  SD_DONE: Path;
  /** A background run has failed, or was stopped. */
  SD_ERROR: string;
}

/** What a picture is made from. `type` is the model's kind, as the app numbers them. */
export type Painting = [
  type: number,
  modelFolder: Path,
  steps: number,
  prompt: string,
  negativePrompt: string,
  cfg: number,
  /** 0 or below: another picture each time. */
  seed: number,
  /** Side of the square in pixels. */
  dimensions: number,
];

/** Pictures from text, and larger ones from small ones. All runs wait for each other. */
export interface StableDiffusion extends Events<StableDiffusionEvents> {
  /** The picture that it wrote, under a name never used before. */
  generateImage(...painting: [...Painting, outputFolder: Path, run?: string]): Promise<Path>;
  /** Done when started; the outcome comes as an event. */
  generateImageWidget(...painting: [...Painting, run?: string]): Promise<void>;
  /** Writes a JPEG, four times as wide and high. */
  upscaleImage(
    source: Source,
    target: Path,
    paramFile: Path,
    binFile: Path,
    run?: string,
    onProgress?: (fraction: number) => void,
  ): Promise<void>;
  /** Ends a run of any kind at once, also one that waits: it fails. */
  stopImage(run: string): Promise<void>;
  /** Names of the chips whose neural processor this phone offers. */
  sdQnnGetSocs(libraryPath: Path): Promise<string[]>;
}
