import { useTranslation } from '../../components/text/Translation.tsx';
import { UpscalerType } from '../../services/imagegen/SDSettings.ts';

const LABELS = {
  [UpscalerType.REALSR]: 'Realistic/Photo',
  [UpscalerType.REAL_ESRGANv3_ANIME]: 'Anime/Drawings',
  [UpscalerType.REAL_ESRGAN]: 'General',
};

/** By what they are good at. */
export function useUpscalers() {
  const { t } = useTranslation();
  return (Object.keys(LABELS) as UpscalerType[]).map((value) => ({ value, label: t(LABELS[value]) }));
}
