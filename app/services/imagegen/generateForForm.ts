import { phone } from '../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../models/SDModels.ts';
import { findDefaultModel } from './findDefaultModel.ts';
import type { Shown } from './GenerationRequest.ts';
import { ImageGenService } from './ImageGenService.ts';

interface Options {
  /** Reads the form's model anew with `findFormModel`, and shows it. */
  readModel: () => Promise<SDModel>;
  prompt: string;
  shown: Shown;
  /** Gets the progress as a text; "" at the end. */
  onStatus: (status: string) => void;
  signal?: AbortSignal;
}

/** For a form in which no model was chosen. */
export const FIRST_MODEL: SDModel = { ...(SD_MODELS[0] as SDModel), defaultFor: 'local' };

/** The model that was chosen in the form, otherwise the user's default one or the first built-in one. */
export async function findFormModel(shown = FIRST_MODEL): Promise<SDModel> {
  if (!shown.defaultFor) return shown;
  const [standard, models] = await Promise.all([findDefaultModel(), ImageGenService.getAllSDModels()]);
  return standard ?? { ...FIRST_MODEL, ...models.find(({ id }) => id === FIRST_MODEL.id) };
}

/** Generates a picture with the saved settings of the model, and keeps the device awake. Returns its temporary path. */
export async function generateForForm({ readModel, prompt, shown, onStatus, signal }: Options): Promise<string> {
  const wakeLock = `picture-${crypto.randomUUID()}`;
  onStatus('Generating image...');
  phone.awake.hold(wakeLock).catch(console.warn);
  try {
    const model = await readModel();
    const settings = await ImageGenService.getSDModelSettings(model);
    return await ImageGenService.generateImage(model, prompt, settings, onStatus, shown, signal);
  } finally {
    onStatus('');
    // The user may have turned it off now.
    await readModel().catch(console.warn);
    phone.awake.release(wakeLock).catch(console.warn);
  }
}
