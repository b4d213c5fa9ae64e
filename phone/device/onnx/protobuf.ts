/**
 * Writes protobuf, the format of many model files: numbers in groups of seven bits, and fields that name their number and
 * kind first.
 */

/** A piece of a file, in as many chunks as it was made of: large weights are copied only once, at the end. */
export type Piece = readonly Uint8Array[];

function varint(value: number): number[] {
  const bytes: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(value));
  while (rest > 127n) {
    bytes.push(Number(rest & 127n) | 128);
    rest >>= 7n;
  }
  return [...bytes, Number(rest)];
}

export const whole = (field: number, value: number): Piece => [
  Uint8Array.from([...varint(field << 3), ...varint(value)]),
];

export function block(field: number, content: Piece | string): Piece {
  const body = typeof content === 'string' ? [Buffer.from(content)] : content;
  const length = body.reduce((sum, chunk) => sum + chunk.length, 0);
  return [Uint8Array.from([...varint((field << 3) | 2), ...varint(length)]), ...body];
}

export const float = (field: number, value: number): Piece => [
  Uint8Array.from([...varint((field << 3) | 5), ...new Uint8Array(Float32Array.of(value).buffer)]),
];
