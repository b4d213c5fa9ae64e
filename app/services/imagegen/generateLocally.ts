import type { Listener, Origin } from '../../../phone/ports/events.ts';
import { EVERY_RUN } from '../../../phone/ports/events.ts';
import { phone } from '../../../phone/ports/phone.ts';
import type { GenerationArguments, StableDiffusionEvents } from '../../../phone/ports/StableDiffusion.ts';
import { IMAGE_GEN_CACHE_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import type { GenerationRequest } from './GenerationRequest.ts';
import { modelFolder } from './imageModelFolder.ts';

const BUSY_WITH_PTE =
  'NPU Image generation is not supported when using PTE models due to conflicting NPU usage. Please switch to a different model in the Settings app.';
const BUSY_WITH_LLM =
  'Cannot use an NPU image generation model while you are using the NPU for LLM inference. Please switch to a CPU model for your LLMs.';

/** Error of a background run. Its message is shown unchanged. */
export class RunFailure extends Error {}

/** Generates a picture on this device. */
export async function generateLocally({
  model,
  prompt,
  settings,
  onProgress,
  signal,
}: GenerationRequest): Promise<string> {
  if (model.type === SDBaseType.SD_QNN) await requireFreeNpu();
  const folder = modelFolder(model.id);
  if (!(await phone.files.exists(folder))) {
    throw new Error('Selected model not downloaded. Please download the model in the Stable Diffusion mini-app first.');
  }
  const args: GenerationArguments = [
    model.type,
    folder,
    settings.steps,
    prompt.toLowerCase().trim(),
    settings.negativePrompt.toLowerCase().trim(),
    settings.cfg,
    settings.seed,
    settings.dimensions,
  ];
  const apps = await UserSettingsService.getEnabledApps();
  return withRun(signal, async (run, on) => {
    on('SD_PROGRESS', ({ step, totalSteps, stepsMs }) => {
      const seconds = Math.round(((totalSteps - step) * stepsMs) / 1000);
      onProgress(
        t('Running diffuser... {{step}}/{{steps}} ({{seconds}}s remaining)', { step, steps: totalSteps, seconds }),
      );
    });
    if (apps.includes('BackgroundInferenceAppScreen')) return generateInBackground(args, run, on);
    return phone.StableDiffusion.generateImage(...args, IMAGE_GEN_CACHE_PATH, run);
  });
}

type OnRun = <Name extends keyof StableDiffusionEvents>(
  event: Name,
  listener: (payload: StableDiffusionEvents[Name]) => void,
) => void;

/** Runs `work` with a unique id. It gets only the events of this run, and the signal stops it. */
export async function withRun<Result>(
  signal: AbortSignal | undefined,
  work: (run: string, on: OnRun) => Promise<Result>,
): Promise<Result> {
  signal?.throwIfAborted();
  const run = crypto.randomUUID();
  const removals: (() => void)[] = [];
  const on: OnRun = (event, listener) => {
    const filtered: Listener<StableDiffusionEvents[typeof event]> = (payload, origin: Origin) => {
      if (origin.run === run || origin.run === EVERY_RUN) listener(payload);
    };
    removals.push(phone.StableDiffusion.on(event, filtered));
  };
  const stop = () => void phone.StableDiffusion.stopImage(run).catch(console.error);
  signal?.addEventListener('abort', stop);
  try {
    return await work(run, on);
  } finally {
    signal?.removeEventListener('abort', stop);
    for (const remove of removals) remove();
  }
}

async function generateInBackground(args: GenerationArguments, run: string, on: OnRun): Promise<string> {
  const path = await new Promise<string>((resolve, reject) => {
    const fail = (message: string) => reject(new RunFailure(message));
    on('SD_DONE', resolve);
    on('SD_ERROR', fail);
    phone.StableDiffusion.generateImageWidget(...args, run).catch((error) => fail(messageOf(error)));
  });
  if ((await phone.appState.current()) !== 'active') {
    NotificationService.notifyVeyraCompletedGeneratingImage().catch(console.error);
  }
  return path;
}

/** Throws an error if chats use the neural processor. It can run only one engine. */
async function requireFreeNpu(): Promise<void> {
  const [engine] = await UserSettingsService.getInferenceSettings(null);
  const refuse = (reason: string) => {
    tell('Error', reason);
    throw new Error(reason);
  };
  if (/pte$/i.test(engine?.modelPath ?? '')) refuse(BUSY_WITH_PTE);
  if ((await UserSettingsService.getSetting(UserSettingKey.GPU_DEVICE)) === 'qualcomm') refuse(BUSY_WITH_LLM);
}
