/** Stands for a Live2D model that can't be drawn. */
export const MODEL_ICON = 'apps/live2d/modelicon.webp';
