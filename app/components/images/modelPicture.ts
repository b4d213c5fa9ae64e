import type { SDModel } from '../../models/SDModels.ts';

/** The latest picture of a model. Without one, an icon for its type. */
export function modelPicture({ image }: Pick<SDModel, 'image'>): { source: string; isIcon: boolean } {
  if (typeof image === 'object') return { source: image.uri, isIcon: false };
  const source = image ?? DEFAULT_ICON;
  return { source, isIcon: !source.startsWith('image-models/') };
}

export const DEFAULT_ICON = 'apps/sd/icon.webp';
