import type { Files } from '../ports/files.ts';
import type { StableDiffusion } from '../ports/StableDiffusion.ts';
import type { DeviceContext } from './context.ts';

export function createStableDiffusion({ config }: DeviceContext, files: Files): StableDiffusion {
  return {
    /** The library itself is never loaded: the settings name the chips. */
    async sdQnnGetSocs(libraryPath) {
      if (!(await files.exists(libraryPath))) throw new Error('The library of the neural processor is missing.');
      return (config.services.NPU_CHIPS ?? '').split(',').filter(Boolean);
    },
  };
}
