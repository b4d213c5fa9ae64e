/** Models that make a picture four times as wide and high. */
export enum UpscalerType {
  REAL_ESRGANv3_ANIME = 'real-esrganv3-anime',
  REALSR = 'realsr',
  REAL_ESRGAN = 'real-esrgan',
}

/** The generation settings of one image model. */
export interface SDSettings {
  /** The model's id. */
  id: string;
  negativePrompt: string;
  /** Side of the square picture in pixels. */
  dimensions: number;
  steps: number;
  cfg: number;
  seed: number;
  autoUpscale: boolean;
  upscalerType: UpscalerType;
  promptPrefix: string;
  /** Template for requests to a web UI; "" for other types. */
  apiBody: string;
}
