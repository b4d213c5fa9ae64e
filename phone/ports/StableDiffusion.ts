import type { Events } from './events.ts';
import type { Path, Source } from './paths.ts';

export interface StableDiffusionEvents {
  /** `stepsMs` is the duration of one step. */
  SD_PROGRESS: { step: number; totalSteps: number; stepsMs: number };
  /** A background run has finished. The payload is the path of the picture. */
  SD_DONE: Path;
  /** A background run has failed or was stopped. */
  SD_ERROR: string;
}

/** The settings of a picture. `type` is the app's number for the kind of model. */
export type GenerationArguments = [
  type: number,
  modelFolder: Path,
  steps: number,
  prompt: string,
  negativePrompt: string,
  cfg: number,
  /** 0 or less uses a random seed. */
  seed: number,
  /** Width and height in pixels. */
  dimensions: number,
];

/** Creates pictures from text and enlarges pictures. All runs are executed one after the other. */
export interface StableDiffusion extends Events<StableDiffusionEvents> {
  /** Returns the path of the picture. Its name is always new. */
  generateImage(...painting: [...GenerationArguments, outputFolder: Path, run?: string]): Promise<Path>;
  /** Resolves when the run has started. Its result is reported by an event. */
  generateImageWidget(...painting: [...GenerationArguments, run?: string]): Promise<void>;
  /** Writes a JPEG that is four times as wide and high. */
  upscaleImage(
    source: Source,
    target: Path,
    paramFile: Path,
    binFile: Path,
    run?: string,
    onProgress?: (fraction: number) => void,
  ): Promise<void>;
  /** Stops any run immediately, even one that is waiting. The run then fails. */
  stopImage(run: string): Promise<void>;
  /** The supported chips with a neural processor. */
  sdQnnGetSocs(libraryPath: Path): Promise<string[]>;
}
