/** Writes ONNX model files: for networks that come in another form, and small ones made by hand. */

export type Bytes = Uint8Array<ArrayBufferLike>;

/** Types of values, as the format numbers them. */
export const FLOAT = 1;
export const INT64 = 7;
export const STRING = 8;

export type Attribute =
  | { float: number }
  | { int: number }
  | { text: string }
  | { floats: number[] }
  | { ints: number[] }
  | { texts: string[] };

export interface Graph {
  nodes: Bytes[];
  /** Constants, made with `tensor`. */
  constants?: Bytes[];
  /** Made with `value`. */
  inputs: Bytes[];
  outputs: Bytes[];
  /** Version of the set of operations. */
  operations?: number;
}

/** The version of the format, and of the extra operations that the runtime brings. */
const FORMAT = 8;
const EXTRA = 'com.microsoft';

const join = (parts: Bytes[]): Bytes => Buffer.concat(parts);

/** The format is protobuf: numbers in groups of seven bits, and fields that name their number and kind first. */
function varint(value: number): Bytes {
  const bytes: number[] = [];
  let rest = BigInt.asUintN(64, BigInt(value));
  while (rest > 127n) {
    bytes.push(Number(rest & 127n) | 128);
    rest >>= 7n;
  }
  return Uint8Array.from([...bytes, Number(rest)]);
}

const whole = (field: number, value: number) => join([varint(field << 3), varint(value)]);

function block(field: number, content: Bytes | string): Bytes {
  const body = typeof content === 'string' ? Buffer.from(content) : content;
  return join([varint((field << 3) | 2), varint(body.length), body]);
}

const float = (field: number, value: number) =>
  join([varint((field << 3) | 5), new Uint8Array(Float32Array.of(value).buffer)]);

const raw = (data: Float32Array | BigInt64Array) => new Uint8Array(data.buffer, data.byteOffset, data.byteLength);

/** A constant of the graph. */
export function tensor(
  name: string,
  type: number,
  dims: readonly number[],
  data: readonly number[] | Float32Array | readonly string[],
): Bytes {
  const head = [...dims.map((size) => whole(1, size)), whole(2, type), block(8, name)];
  if (type === STRING) return join([...head, ...(data as string[]).map((text) => block(6, text))]);
  const numbers = data as number[];
  return join([
    ...head,
    block(9, raw(type === FLOAT ? Float32Array.from(numbers) : BigInt64Array.from(numbers, BigInt))),
  ]);
}

function attribute(name: string, value: Attribute): Bytes {
  const [fields, kind] = valueFields(value);
  return join([block(1, name), ...fields, whole(20, kind)]);
}

function valueFields(value: Attribute): [fields: Bytes[], kind: number] {
  if ('float' in value) return [[float(2, value.float)], 1];
  if ('int' in value) return [[whole(3, value.int)], 2];
  if ('text' in value) return [[block(4, value.text)], 3];
  if ('floats' in value) return [value.floats.map((one) => float(7, one)), 6];
  if ('ints' in value) return [value.ints.map((one) => whole(8, one)), 7];
  return [value.texts.map((one) => block(9, one)), 8];
}

/** One operation. `isExtra`: one that the runtime brings beyond the standard. */
export function node(
  operation: string,
  inputs: readonly string[],
  outputs: readonly [string, ...string[]],
  attributes: Record<string, Attribute> = {},
  isExtra = false,
): Bytes {
  return join([
    ...inputs.map((name) => block(1, name)),
    ...outputs.map((name) => block(2, name)),
    block(3, outputs[0]),
    block(4, operation),
    ...Object.entries(attributes).map(([name, value]) => block(5, attribute(name, value))),
    ...(isExtra ? [block(7, EXTRA)] : []),
  ]);
}

/** An input or output. A size that differs from call to call has a name instead of a number. */
export function value(name: string, type: number, dims: readonly (number | string)[]): Bytes {
  const sizes = dims.map((size) => block(1, typeof size === 'number' ? whole(1, size) : block(2, size)));
  return join([block(1, name), block(2, block(1, join([whole(1, type), block(2, join(sizes))])))]);
}

export function onnxFile({ nodes, constants = [], inputs, outputs, operations = 17 }: Graph): Bytes {
  const graph = join([
    ...nodes.map((one) => block(1, one)),
    block(2, 'graph'),
    ...constants.map((one) => block(5, one)),
    ...inputs.map((one) => block(11, one)),
    ...outputs.map((one) => block(12, one)),
  ]);
  const extra = join([block(1, EXTRA), whole(2, 1)]);
  return join([whole(1, FORMAT), block(7, graph), block(8, whole(2, operations)), block(8, extra)]);
}
