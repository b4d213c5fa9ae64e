import { inTurn } from '../../../phone/ports/inTurn.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ask } from '../utils/alerts.ts';
import { changeDefaultModel } from './findDefaultModel.ts';

const { CLOUD_MAY_PAINT, SD_SELECTED_MODEL_ID } = UserSettingKey;
const QUESTION = 'Pictures are still painted by Veyra Cloud, which gets their descriptions.';

/**
 * Only the default image model may be one of Veyra Cloud that nobody has chosen: whoever began with the cloud got it then,
 * and may believe with another engine that the cloud is off. Asks once. After "Turn off" there is no default model.
 */
export async function wantsCloudPictures({ id, defaultFor }: SDModel): Promise<boolean> {
  if (!defaultFor || defaultFor === 'veyra-cloud') return true;
  return inTurn(wantsCloudPictures, async () => {
    const settings = await UserSettingsService.getMultipleSettings([CLOUD_MAY_PAINT, SD_SELECTED_MODEL_ID]);
    // It may have been turned off while this picture waited for the answer.
    if (settings[SD_SELECTED_MODEL_ID] !== id) return false;
    if (settings[CLOUD_MAY_PAINT]) return true;
    const isKept = (await ask('Image Generation', QUESTION, [{ text: 'Keep' }, { text: 'Turn off' }])) === 0;
    if (isKept) await UserSettingsService.saveSetting(CLOUD_MAY_PAINT, true);
    else await changeDefaultModel(null);
    return isKept;
  });
}
