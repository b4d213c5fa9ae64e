import type { ImageReference } from '../../../services/utils/pickedImages.ts';

/** The source of a picture for `AppImage`. Built-in animated backgrounds have a still picture for this. */
export const imageSource = (image: ImageReference): string | null =>
  typeof image === 'string' ? image.replace(/^rive-(.+)/, 'characters/$1_chatbg.jpg') : (image?.uri ?? null);
