/** Converts half-precision floats, because this version of Node has no Float16Array. */

/**
 * The bits of the smallest normal half-precision number, written as a 32-bit float. Smaller numbers are multiples of
 * 2⁻²⁴.
 */
const SMALLEST_USUAL = 0x38800000;
const TOO_LARGE = 0x47800000;
const INFINITE = 0x7f800000;

const number = new Float32Array(1);
const bits = new Uint32Array(number.buffer);
let table: Float32Array | undefined;

export function toHalves(values: ArrayLike<number>): Uint16Array {
  return Uint16Array.from(values, (value) => {
    number[0] = value;
    const [all = 0] = bits;
    const sign = (all >>> 16) & 0x8000;
    const size = all & 0x7fffffff;
    if (size >= TOO_LARGE) return sign | (size > INFINITE ? 0x7e00 : 0x7c00);
    if (size < SMALLEST_USUAL) return sign | Math.round(Math.abs(value) * 2 ** 24);
    return sign | ((size - 0x38000000 + 0xfff + ((size >>> 13) & 1)) >>> 13);
  });
}

export function fromHalves(halves: Uint16Array): Float32Array {
  table ??= Float32Array.from({ length: 65_536 }, (_, half) => worth(half));
  const known = table;
  return Float32Array.from(halves, (half) => known[half] as number);
}

function worth(half: number): number {
  const sign = half & 0x8000 ? -1 : 1;
  const exponent = (half >> 10) & 31;
  const fraction = half & 1023;
  if (exponent === 31) return fraction ? Number.NaN : sign * Number.POSITIVE_INFINITY;
  return sign * (exponent ? (1 + fraction / 1024) * 2 ** (exponent - 15) : fraction * 2 ** -24);
}
