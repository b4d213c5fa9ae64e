// The navigators ask a package for colour models only how clear a screen's ground is, and for the colour of its shadow.
const Colour = (name: string) => ({
  alpha: (opacity?: number) => (opacity === undefined ? Number(name !== 'transparent') : `rgba(0, 0, 0, ${opacity})`),
});

export { Colour as default };
