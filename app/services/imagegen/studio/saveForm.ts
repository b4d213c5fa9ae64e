import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { inTurn } from '../../utils/inTurn.ts';
import { type PictureForm, readForm } from './PictureForm.ts';

const { SD_SAVED_SETTINGS } = UserSettingKey;

/** Keeps a model's settings. There is one entry for each model, and the others stay as they are. */
export const saveForm = (id: string, form: PictureForm): Promise<void> =>
  inTurn(SD_SAVED_SETTINGS, async () => {
    const { settings } = readForm(id, form, 0);
    const saved = await UserSettingsService.getSetting(SD_SAVED_SETTINGS);
    const index = saved.findIndex((entry) => entry.id === id);
    const entries = index < 0 ? [...saved, settings] : saved.with(index, settings);
    await UserSettingsService.saveSetting(SD_SAVED_SETTINGS, entries);
  });
