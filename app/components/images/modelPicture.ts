import type { SDModel } from '../../models/SDModels.ts';

/** What a model paints like, or the sign of its kind where nobody has painted with it yet. */
export function modelPicture({ image }: Pick<SDModel, 'image'>): { source: string; isIcon: boolean } {
  if (typeof image === 'object') return { source: image.uri, isIcon: false };
  const source = image ?? DEFAULT_ICON;
  return { source, isIcon: !source.startsWith('image-models/') };
}

export const DEFAULT_ICON = 'apps/sd/icon.webp';
