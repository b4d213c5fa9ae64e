import { inTurn } from '../../../phone/ports/inTurn.ts';
import { SD_MODELS, SDBaseType } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ask } from '../utils/alerts.ts';

const { SD_SELECTED_MODEL_ID, CLOUD_MAY_PAINT } = UserSettingKey;
const QUESTION = 'Pictures are still painted by Veyra Cloud, which gets their descriptions.';

/**
 * For a chat with another engine: whoever began with Veyra Cloud may believe that it is off. Asks once, and not at all if
 * the user has chosen its image model by hand. After "Turn off" there is no default image model.
 */
export const wantsCloudPictures = (): Promise<boolean> =>
  inTurn(wantsCloudPictures, async () => {
    const settings = await UserSettingsService.getMultipleSettings([SD_SELECTED_MODEL_ID, CLOUD_MAY_PAINT]);
    const model = SD_MODELS.find(({ id }) => id === settings[SD_SELECTED_MODEL_ID]);
    if (model?.type !== SDBaseType.SD_VEYRACLOUD || settings[CLOUD_MAY_PAINT]) return true;
    const isKept = (await ask('Image Generation', QUESTION, [{ text: 'Keep' }, { text: 'Turn off' }])) === 0;
    if (isKept) await UserSettingsService.saveSetting(CLOUD_MAY_PAINT, true);
    else await UserSettingsService.removeSetting(SD_SELECTED_MODEL_ID);
    return isKept;
  });
