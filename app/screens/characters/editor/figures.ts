/** Example pictures for both types of animated figures. */
export const FIGURES = { rive: 'characters/eleonora.webp', live2d: 'characters/niziiro.jpg' } as const;
