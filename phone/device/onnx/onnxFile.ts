/** Writes ONNX files, for networks in other formats and for small handmade ones. */
import { block, float, type Piece, type Sized, whole } from './protobuf.ts';

export type { Piece };

/** Numbers of the data types in the file format. */
export const FLOAT = 1;
export const UINT8 = 2;
export const INT8 = 3;
export const INT32 = 6;
export const INT64 = 7;
export const STRING = 8;
export const BOOL = 9;

export type Attribute =
  | { float: number }
  | { int: number }
  | { text: string }
  | { floats: number[] }
  | { ints: number[] }
  | { texts: string[] }
  /** Made with `tensor`. */
  | { tensor: Piece }
  /** A branch of an `If` operation. */
  | { graph: Graph };

export interface Graph<Chunk extends Sized = Uint8Array> {
  nodes: Piece[];
  /** Constants, made with `tensor` or `tensorOf`. */
  constants?: Piece<Chunk>[];
  /** Made with `value`. */
  inputs: Piece[];
  outputs: Piece[];
  /** Version of the operator set. */
  operations?: number;
}

/** Version of the file format, and the domain of ONNX Runtime's own operators. */
const FORMAT = 8;
const EXTRA = 'com.microsoft';

const raw = (data: Float32Array | Int8Array | BigInt64Array): Piece => [
  new Uint8Array(data.buffer, data.byteOffset, data.byteLength),
];

/** A constant of the graph. */
export function tensor(
  name: string,
  type: number,
  dims: readonly number[],
  data: readonly number[] | Float32Array | Int8Array | readonly string[],
): Piece {
  if (type === STRING) return [...headOf(name, type, dims), ...(data as string[]).flatMap((text) => block(6, text))];
  return tensorOf(name, type, dims, raw(numbersOf(type, data as number[])));
}

/** A constant whose bytes are already encoded. */
export const tensorOf = <Chunk extends Sized>(
  name: string,
  type: number,
  dims: readonly number[],
  bytes: Piece<Chunk>,
): Piece<Chunk> => [...headOf(name, type, dims), ...block(9, bytes)];

const headOf = (name: string, type: number, dims: readonly number[]): Piece => [
  ...dims.flatMap((size) => whole(1, size)),
  ...whole(2, type),
  ...block(8, name),
];

function numbersOf(type: number, data: readonly number[] | Float32Array | Int8Array) {
  if (data instanceof Float32Array || data instanceof Int8Array) return data;
  return type === FLOAT ? Float32Array.from(data) : BigInt64Array.from(data, BigInt);
}

function attribute(name: string, value: Attribute): Piece {
  const [fields, kind] = valueFields(value);
  return [...block(1, name), ...fields, ...whole(20, kind)];
}

function valueFields(value: Attribute): [fields: Piece, kind: number] {
  if ('float' in value) return [float(2, value.float), 1];
  if ('int' in value) return [whole(3, value.int), 2];
  if ('text' in value) return [block(4, value.text), 3];
  if ('tensor' in value) return [block(5, value.tensor), 4];
  if ('graph' in value) return [block(6, graphOf(value.graph)), 5];
  if ('floats' in value) return [value.floats.flatMap((one) => float(7, one)), 6];
  if ('ints' in value) return [value.ints.flatMap((one) => whole(8, one)), 7];
  return [value.texts.flatMap((one) => block(9, one)), 8];
}

/** One operation. `isExtra` marks operators of ONNX Runtime. */
export function node(
  operation: string,
  inputs: readonly string[],
  outputs: readonly [string, ...string[]],
  attributes: Record<string, Attribute> = {},
  isExtra = false,
): Piece {
  return [
    ...inputs.flatMap((name) => block(1, name)),
    ...outputs.flatMap((name) => block(2, name)),
    ...block(3, outputs[0]),
    ...block(4, operation),
    ...Object.entries(attributes).flatMap(([name, value]) => block(5, attribute(name, value))),
    ...(isExtra ? block(7, EXTRA) : []),
  ];
}

/** An input or output. Dimensions with a variable size have a name instead of a number. */
export function value(name: string, type: number, dims: readonly (number | string)[]): Piece {
  const sizes = dims.flatMap((size) => block(1, typeof size === 'number' ? whole(1, size) : block(2, size)));
  return [...block(1, name), ...block(2, block(1, [...whole(1, type), ...block(2, sizes)]))];
}

function graphOf<Chunk extends Sized>({ nodes, constants = [], inputs, outputs }: Graph<Chunk>): Piece<Chunk> {
  return [
    ...nodes.flatMap((one) => block(1, one)),
    ...block(2, 'graph'),
    ...constants.flatMap((one) => block(5, one)),
    ...inputs.flatMap((one) => block(11, one)),
    ...outputs.flatMap((one) => block(12, one)),
  ];
}

export const onnxFile = (graph: Graph): Uint8Array => Buffer.concat(onnxPieces(graph));

/** Returns the file in pieces, because it may be too large for the memory. */
export function onnxPieces<Chunk extends Sized = Uint8Array>(graph: Graph<Chunk>): Piece<Chunk> {
  const { operations = 17 } = graph;
  const extra = [...block(1, EXTRA), ...whole(2, 1)];
  return [...whole(1, FORMAT), ...block(7, graphOf(graph)), ...block(8, whole(2, operations)), ...block(8, extra)];
}
