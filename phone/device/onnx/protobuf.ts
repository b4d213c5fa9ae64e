/** Writes the protobuf format: numbers in groups of seven bits, and fields that start with their number and type. */

/**
 * A part of a file as a list of chunks, so that large weights aren't copied. Chunks can also be placeholders for data
 * that is written later. Only their length is needed.
 */
export type Piece<Chunk extends Sized = Uint8Array> = readonly (Chunk | Uint8Array)[];

export interface Sized {
  readonly length: number;
}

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

export function block<Chunk extends Sized = Uint8Array>(field: number, content: Piece<Chunk> | string): Piece<Chunk> {
  const body: Piece<Chunk> = typeof content === 'string' ? [Buffer.from(content)] : content;
  const length = body.reduce((sum, chunk) => sum + chunk.length, 0);
  return [Uint8Array.from([...varint((field << 3) | 2), ...varint(length)]), ...body];
}

export const float = (field: number, value: number): Piece => [
  Uint8Array.from([...varint((field << 3) | 5), ...new Uint8Array(Float32Array.of(value).buffer)]),
];
