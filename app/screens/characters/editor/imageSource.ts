import type { ImageReference } from '../../../services/utils/pickedImages.ts';

/** What stands for a picture on the screen. A built-in animated background has a painted room too. */
export const imageSource = (image: ImageReference): string | null =>
  typeof image === 'string' ? image.replace(/^rive-(.+)/, 'characters/$1_chatbg.jpg') : (image?.uri ?? null);
