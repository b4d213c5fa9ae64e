import { shade } from '../../../design/theme.ts';

// Replaces a package for colours. The navigators use it only for the opacity of a background and the colour of a
// shadow.
const Colour = (name: string) => ({
  alpha: (opacity?: number) => (opacity === undefined ? Number(name !== 'transparent') : shade(opacity)),
});

export { Colour as default };
