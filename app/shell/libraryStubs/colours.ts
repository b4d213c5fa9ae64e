import { shade } from '../../components/theme/theme.ts';

// The navigators ask a package for colour models only how clear a screen's ground is, and for the colour of its shadow.
const Colour = (name: string) => ({
  alpha: (opacity?: number) => (opacity === undefined ? Number(name !== 'transparent') : shade(opacity)),
});

export { Colour as default };
