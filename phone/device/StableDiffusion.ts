/*
 * Turns a page's picture requests into runs of `PictureRuns` and makes sure that a target file
 * only appears once its picture is complete. Foreground calls answer through their promise, while
 * the background variant returns early and reports its result as an event. Generation steps are
 * sent as events that carry the caller's run name, and the same name is what stops a run later.
 * Detaching the page or closing the context stops whatever is waiting or working.
 */
import { randomUUID } from 'node:crypto';
import { access, mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { Emitter } from '../ports/events.ts';
import type { Files } from '../ports/files.ts';
import { inTurn } from '../ports/inTurn.ts';
import type { Path } from '../ports/paths.ts';
import type { GenerationArguments, StableDiffusion, StableDiffusionEvents } from '../ports/StableDiffusion.ts';
import type { DeviceContext } from './context.ts';
import { PictureRuns } from './StableDiffusion/PictureRuns.ts';
import type { StepReport } from './StableDiffusion/paintPicture.ts';
import { fileError } from './shared/AppPaths.ts';

/** The type of models for neural processors. Their runs are logged, because users send these logs in. */
const NPU_MODEL = 5;
const NPU_LOG = '/caches/logs/sd-qnn.log';
const BACKGROUND_FOLDER = '/caches/gen';

export function createStableDiffusion(context: DeviceContext, files: Files): StableDiffusion {
  const { config, appPaths, page, permissionAnswers, modelProcesses, onClose } = context;
  const events = new Emitter<StableDiffusionEvents>();
  const runs = new PictureRuns(modelProcesses);
  // The pictures are only needed by a page.
  page.on('detached', () => void runs.stopAll());
  onClose(() => runs.stopAll());

  /** `make` writes a temporary file, which then replaces the target. */
  const write = async (target: Path, make: (temporary: string) => Promise<void>) => {
    const temporary = appPaths.temporary();
    try {
      await make(temporary);
      // The target is resolved and its folder created only after the picture exists, so a failed
      // or stopped run leaves no empty folder behind.
      const real = await appPaths.realBelowRoot(target);
      await mkdir(dirname(real), { recursive: true });
      await appPaths.commit(temporary, real);
    } catch (error) {
      // `force` matters when `make` failed before it wrote anything: removing a file that doesn't
      // exist would otherwise throw and hide the real error.
      await rm(temporary, { force: true });
      throw fileError(error, target);
    }
  };

  const paint = (run: string, painting: GenerationArguments, outputFolder: Path): Promise<Path> => {
    const [type, folder, steps, prompt, negativePrompt, cfg, seed, side] = painting;
    const log = type === NPU_MODEL ? startLog(files) : () => {};
    const onStep = (report: StepReport) => {
      events.emit('SD_PROGRESS', report, { run });
      log(`step ${report.step}/${report.totalSteps}, ${report.stepsMs} ms each`);
    };
    log(`${steps} steps, CFG ${cfg}, seed ${seed}, ${side} x ${side}`);
    const target = `${outputFolder}/${randomUUID()}.jpg`;
    const painted = write(target, (temporary) =>
      runs.do(run, 'paint', onStep, async () => {
        // Evaluated when the run's turn comes, not when it is queued. A run that is stopped while
        // waiting never resolves the model folder.
        const settings = { prompt, negativePrompt, steps, cfg, seed, side };
        return { ...settings, folder: await appPaths.realFile(folder), target: temporary };
      }),
    );
    // This branch handles the failure for the log only. The caller still receives it through the
    // promise returned below.
    painted.then(
      () => log('done'),
      (error) => log(`failed: ${error.message}`),
    );
    return painted.then(() => target);
  };

  return {
    on: (event, listener) => events.on(event, listener),

    generateImage: (...args) => {
      // The first eight arguments describe the picture in both generating methods. Only what
      // follows differs: a folder and a run name here, just a run name in the background variant.
      const painting = args.slice(0, 8) as GenerationArguments;
      const [outputFolder, run = ''] = args.slice(8) as [Path, string?];
      return paint(run, painting, outputFolder);
    },

    async generateImageWidget(...args) {
      // A permission without a stored answer counts as granted.
      if (!(permissionAnswers.get('appearOnTop') ?? true)) throw new Error('MISSING_PERMISSION');
      const painting = args.slice(0, 8) as GenerationArguments;
      const [run = ''] = args.slice(8) as [string?];
      // Not awaited, so the caller's promise settles while the picture is still waiting or being
      // painted.
      paint(run, painting, BACKGROUND_FOLDER).then(
        (path) => events.emit('SD_DONE', path, { run }),
        (error: Error) => events.emit('SD_ERROR', error.message, { run }),
      );
    },

    async upscaleImage(source, target, paramFile, binFile, run = '', onProgress = () => {}) {
      await write(target, (temporary) =>
        runs.do(run, 'enlarge', onProgress, async () => {
          const picture = await appPaths.realSource(source);
          // Checked here so that a missing picture is reported with its own path, because the
          // catch in `write` knows only the target.
          await access(picture).catch((error) => {
            throw fileError(error, source);
          });
          const [param, bin] = [await appPaths.realFile(paramFile), await appPaths.realFile(binFile)];
          return { source: picture, target: temporary, paramFile: param, binFile: bin };
        }),
      );
    },

    async stopImage(run) {
      runs.stop(run);
    },

    /** The library isn't loaded. The settings name the supported chips. */
    async sdQnnGetSocs(libraryPath) {
      if (!(await files.exists(libraryPath))) throw new Error('The library of the neural processor is missing.');
      // Empty entries are dropped: "a,,b" gives two chips, and a missing setting gives an empty
      // list instead of one empty name.
      return (config.services.NPU_CHIPS ?? '').split(',').filter(Boolean);
    },
  };
}

/** The log of one run, without prompts and pictures. */
function startLog(files: Files): (line: string) => void {
  // The function itself is the key for `inTurn`, so lines of one run are written in order. A
  // failed write ends in a warning and doesn't fail the picture.
  const write = (step: () => Promise<void>) =>
    inTurn(write, step).catch((error) => console.warn('A picture is made without its log:', error));
  write(async () => {
    await files.makeFolder(dirname(NPU_LOG));
    await files.writeText(NPU_LOG, '');
  });
  return (line) => void write(() => files.appendText(NPU_LOG, `${new Date().toISOString()} ${line}\n`));
}
