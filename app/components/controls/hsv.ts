/** Hue 0 to 360, saturation and value 0 to 1. */
export interface Hsv {
  h: number;
  s: number;
  v: number;
}

export function toHex({ h, s, v }: Hsv): string {
  const part = (n: number) => {
    const k = (n + h / 60) % 6;
    const light = v - v * s * Math.max(0, Math.min(k, 4 - k, 1));
    return Math.round(light * 255)
      .toString(16)
      .padStart(2, '0');
  };
  return `#${part(5)}${part(3)}${part(1)}`;
}

/** Returns white for anything but "#" and six hexadecimal digits. */
export function fromHex(text: string): Hsv {
  const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(text)?.slice(1) ?? ['ff', 'ff', 'ff'];
  const [r = 1, g = 1, b = 1] = digits.map((two) => Number.parseInt(two, 16) / 255);
  const v = Math.max(r, g, b);
  const spread = v - Math.min(r, g, b);
  const turn = spread === 0 ? 0 : v === r ? (g - b) / spread : v === g ? 2 + (b - r) / spread : 4 + (r - g) / spread;
  return { h: (turn * 60 + 360) % 360, s: v === 0 ? 0 : spread / v, v };
}
