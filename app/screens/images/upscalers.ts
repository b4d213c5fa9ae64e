/*
 * Turns one table into options for a choice: its keys become the values, and the labels are
 * translated again at each call.
 */
import { t } from '../../i18n/translation.ts';
import { UpscalerType } from '../../services/imagegen/SDSettings.ts';

const LABELS = {
  [UpscalerType.REALSR]: 'Realistic/Photo',
  [UpscalerType.REAL_ESRGANv3_ANIME]: 'Anime/Drawings',
  [UpscalerType.REAL_ESRGAN]: 'General',
};

/** Labels that explain the purpose of each model. */
export function useUpscalers() {
  return (Object.keys(LABELS) as UpscalerType[]).map((value) => ({ value, label: t(LABELS[value]) }));
}
