/** A character of ours for each kind of moving figure. */
export const FIGURES = { rive: 'characters/eleonora.webp', live2d: 'characters/niziiro.jpg' } as const;
