import { randomUUID } from 'node:crypto';
import { access, mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Emitter } from '../ports/events.ts';
import type { Files } from '../ports/files.ts';
import type { Path } from '../ports/places.ts';
import type { Painting, StableDiffusion, StableDiffusionEvents } from '../ports/StableDiffusion.ts';
import type { DeviceContext } from './context.ts';
import { PictureRuns } from './StableDiffusion/PictureRuns.ts';
import type { StepReport } from './StableDiffusion/paintPicture.ts';
import { missing } from './shared/places.ts';

/** Models for a neural processor: users send in what these runs log. */
const NPU_MODEL = 5;
const NPU_LOG = '/caches/logs/sd-qnn.log';
const BACKGROUND_FOLDER = '/caches/gen';

export function createStableDiffusion(context: DeviceContext, files: Files): StableDiffusion {
  const { config, places, page, permissionAnswers, modelProcesses, onClose } = context;
  const events = new Emitter<StableDiffusionEvents>();
  const runs = new PictureRuns(modelProcesses);
  // Whoever wanted the pictures is gone.
  page.on('detached', () => void runs.stopAll());
  onClose(() => runs.stopAll());

  /** Lets `make` write a file out of sight, then puts it in its place. */
  const write = async (target: Path, make: (growing: string) => Promise<void>) => {
    const growing = places.growing();
    try {
      await make(growing);
      const real = await places.realBelowRoot(target);
      await mkdir(dirname(real), { recursive: true });
      await places.settle(growing, real);
    } catch (error) {
      await rm(growing, { force: true });
      throw missing(error, target);
    }
  };

  const paint = (run: string, painting: Painting, outputFolder: Path): Promise<Path> => {
    const [type, folder, steps, prompt, negativePrompt, cfg, seed, side] = painting;
    const log = type === NPU_MODEL ? startLog(files) : () => {};
    const onStep = (report: StepReport) => {
      events.emit('SD_PROGRESS', report, { run });
      log(`step ${report.step}/${report.totalSteps}, ${report.stepsMs} ms each`);
    };
    log(`${steps} steps, CFG ${cfg}, seed ${seed}, ${side} x ${side}`);
    const target = `${outputFolder}/${randomUUID()}.jpg`;
    const painted = write(target, (growing) =>
      runs.do(run, 'paint', onStep, async () => {
        const settings = { prompt, negativePrompt, steps, cfg, seed, side };
        return { ...settings, folder: await places.realFile(folder), target: growing };
      }),
    );
    painted.then(
      () => log('done'),
      (error) => log(`failed: ${error.message}`),
    );
    return painted.then(() => target);
  };

  return {
    on: (event, listener) => events.on(event, listener),

    generateImage: (...args) => {
      const painting = args.slice(0, 8) as Painting;
      const [outputFolder, run = ''] = args.slice(8) as [Path, string?];
      return paint(run, painting, outputFolder);
    },

    async generateImageWidget(...args) {
      if (!(permissionAnswers.get('appearOnTop') ?? true)) throw new Error('MISSING_PERMISSION');
      const painting = args.slice(0, 8) as Painting;
      const [run = ''] = args.slice(8) as [string?];
      paint(run, painting, BACKGROUND_FOLDER).then(
        (path) => events.emit('SD_DONE', path, { run }),
        (error: Error) => events.emit('SD_ERROR', error.message, { run }),
      );
    },

    async upscaleImage(source, target, paramFile, binFile, run = '', onProgress = () => {}) {
      await write(target, (growing) =>
        runs.do(run, 'enlarge', onProgress, async () => {
          const picture = await places.realSource(source);
          await access(picture).catch((error) => {
            throw missing(error, source);
          });
          const [param, bin] = [await places.realFile(paramFile), await places.realFile(binFile)];
          return { source: picture, target: growing, paramFile: param, binFile: bin };
        }),
      );
    },

    async stopImage(run) {
      runs.stop(run);
    },

    /** The library itself is never loaded: the settings name the chips. */
    async sdQnnGetSocs(libraryPath) {
      if (!(await files.exists(libraryPath))) throw new Error('The library of the neural processor is missing.');
      return (config.services.NPU_CHIPS ?? '').split(',').filter(Boolean);
    },
  };
}

/** Of one run. Neither prompts nor pictures get into it. */
function startLog(files: Files): (line: string) => void {
  let written = files.makeFolder(dirname(NPU_LOG)).then(() => files.writeText(NPU_LOG, ''));
  return (line) => {
    written = written
      .then(() => files.appendText(NPU_LOG, `${new Date().toISOString()} ${line}\n`))
      .catch((error) => console.warn('A picture is made without its log:', error));
  };
}
