/*
 * Turns metadata and tensors into the bytes of a GGUF file, which is assembled in memory and
 * written at once. Small helpers encode numbers, texts and tagged values, and `writeGguf` joins
 * them: first the counts, then the metadata, then an entry for each tensor, and finally the
 * numbers of the tensors. Entries and numbers must have the same order, because each entry holds
 * the offset of its data.
 */
import { writeFileSync } from 'node:fs';

type Value =
  | { type: 'uint32' | 'float32'; value: number }
  | { type: 'bool'; value: boolean }
  | { type: 'string'; value: string }
  | { type: 'strings'; value: string[] }
  | { type: 'float32s' | 'int32s'; value: number[] };

/** A tensor. Its sizes are in GGUF order, with the fastest varying dimension first. */
export interface StoredTensor {
  name: string;
  sizes: number[];
  values: ArrayLike<number>;
}

const TYPE = { uint32: 4, int32: 5, float32: 6, bool: 7, string: 8, array: 9 };
const FLOAT32 = 0;
const FLOAT16 = 1;
const ALIGNMENT = 32;

function number(method: 'writeUInt32LE' | 'writeInt32LE' | 'writeFloatLE', value: number): Buffer {
  const out = Buffer.alloc(4);
  out[method](value);
  return out;
}

function long(value: number): Buffer {
  const out = Buffer.alloc(8);
  out.writeBigUInt64LE(BigInt(value));
  return out;
}

function text(value: string): Buffer {
  // The length counts bytes, not characters, so the text has to be encoded first: "é" has length
  // 2.
  const bytes = Buffer.from(value, 'utf8');
  return Buffer.concat([long(bytes.length), bytes]);
}

const uint32 = (value: number) => number('writeUInt32LE', value);

function array(itemType: number, items: Buffer[]): Buffer {
  return Buffer.concat([uint32(TYPE.array), uint32(itemType), long(items.length), ...items]);
}

function encode(field: Value): Buffer {
  switch (field.type) {
    case 'uint32':
      return Buffer.concat([uint32(TYPE.uint32), uint32(field.value)]);
    case 'float32':
      return Buffer.concat([uint32(TYPE.float32), number('writeFloatLE', field.value)]);
    case 'bool':
      return Buffer.concat([uint32(TYPE.bool), Buffer.from([field.value ? 1 : 0])]);
    case 'string':
      return Buffer.concat([uint32(TYPE.string), text(field.value)]);
    case 'strings':
      return array(TYPE.string, field.value.map(text));
    case 'float32s':
      return array(
        TYPE.float32,
        field.value.map((item) => number('writeFloatLE', item)),
      );
    case 'int32s':
      return array(
        TYPE.int32,
        field.value.map((item) => number('writeInt32LE', item)),
      );
  }
}

/** Converts a number to half precision. */
function half(value: number): number {
  const sign = value < 0 || Object.is(value, -0) ? 0x8000 : 0;
  const size = Math.abs(value);
  if (size >= 65520) return sign | 0x7c00;
  // The lower limit handles numbers too small for a normal exponent. It also handles zero, whose
  // logarithm is minus infinity, and which then gives zero steps.
  const exponent = Math.max(-14, Math.floor(Math.log2(size)));
  const steps = Math.round(size / 2 ** (exponent - 10));
  // `steps` includes the leading 1 as 1024, which raises the exponent by one, hence 14 and not the
  // bias of 15. For 1.5, 14 * 1024 + 1536 is 0x3e00. Rounding up to 2048 carries into the exponent
  // in the same way.
  return sign + ((exponent + 14) << 10) + steps;
}

/**
 * The outer remainder avoids a full block of padding: 40 bytes need 24 more, but 64 need none.
 */
const padding = (length: number) => Buffer.alloc((ALIGNMENT - (length % ALIGNMENT)) % ALIGNMENT);

/** Writes a GGUF file of version 3. Vectors are stored in single precision, and all other tensors in half precision. */
export function writeGguf(path: string, metadata: Record<string, Value>, tensors: StoredTensor[]): void {
  const fields = Object.entries(metadata);
  const header = [Buffer.from('GGUF'), uint32(3), long(tensors.length), long(fields.length)];
  for (const [key, value] of fields) header.push(text(key), encode(value));
  const data: Buffer[] = [];
  let offset = 0;
  for (const { name, sizes, values } of tensors) {
    const isVector = sizes.length === 1;
    const bytes = isVector
      ? Buffer.from(Float32Array.from(values).buffer)
      : Buffer.from(Uint16Array.from(values, half).buffer);
    header.push(
      text(name),
      uint32(sizes.length),
      ...sizes.map(long),
      uint32(isVector ? FLOAT32 : FLOAT16),
      long(offset),
    );
    data.push(bytes, padding(bytes.length));
    // Counted from the start of the tensor data, not of the file, so the header's length doesn't
    // matter. The padding must be included, or all later tensors would be read from the wrong
    // place.
    offset += bytes.length + padding(bytes.length).length;
  }
  const start = Buffer.concat(header);
  writeFileSync(path, Buffer.concat([start, padding(start.length), ...data]));
}
