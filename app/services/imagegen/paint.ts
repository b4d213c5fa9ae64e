import { phone } from '../../../phone/ports/phone.ts';
import { SDBaseType } from '../../models/SDBaseType.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { messageOf } from '../utils/errors.ts';
import { modelFolder } from './modelFolder.ts';
import type { PaintOrder } from './PaintOrder.ts';
import { paintHere, RunFailure } from './paintHere.ts';
import { paintInCloud } from './paintInCloud.ts';
import { paintWithWebUi } from './paintWithWebUi.ts';
import { protectMinors } from './protectMinors.ts';

const ADVICE = 'Image generation is only supported on devices with Snapdragon Gen2 processors or above.';

/** Makes the picture where the model is, and gives its path. */
export async function paint(order: PaintOrder): Promise<string> {
  const path = await paintThere(order).catch((error) => {
    if (error instanceof RunFailure || !messageOf(error).includes('device')) throw error;
    throw new Error(`${messageOf(error)}. ${ADVICE}`);
  });
  const folder = modelFolder(order.model.id);
  // The model shows what it can do.
  if (await phone.files.exists(folder)) {
    await phone.files
      .copy(path, `${folder}/image.jpg`)
      .catch((error) => console.warn('The model keeps its old picture:', error));
  }
  return path;
}

async function paintThere(order: PaintOrder): Promise<string> {
  const { model, settings } = order;
  if (await UserSettingsService.getSetting(UserSettingKey.LOGCAT_ENABLED)) await phone.VeyraNativeUtils.startLogCat();
  const prompt = settings.promptPrefix ? `${settings.promptPrefix},${order.prompt}` : order.prompt;
  const whole = await protectMinors({ ...order, prompt });
  if (model.type === SDBaseType.SD_WEBUI) return checked(await paintWithWebUi(whole));
  return model.type === SDBaseType.SD_VEYRACLOUD ? checked(await paintInCloud(whole)) : paintHere(whole);
}

/** A server may send anything. */
async function checked(path: string): Promise<string> {
  if (await phone.images.isPicture(path)) return path;
  await phone.files.delete(path);
  throw new Error('What the server sent is not a picture.');
}
