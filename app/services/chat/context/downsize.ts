import { phone } from '../../../../phone/ports/phone.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** A smaller copy of the picture for the model. The caller deletes it. */
export async function downsize(imageUri: string): Promise<string> {
  const side = await UserSettingsService.getSetting(UserSettingKey.IMG_RECOGNITION_DOWNSIZE);
  return phone.images.resize(imageUri, side || Number.MAX_SAFE_INTEGER);
}
