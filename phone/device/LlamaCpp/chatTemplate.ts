import { open } from 'node:fs/promises';

/** Enough for the metadata of small models. */
const USUAL_HEAD = 8_000_000;
/** Enough for those of the largest, including their vocabulary. */
const LARGEST_HEAD = 128_000_000;
/** Size of a value in bytes, by its type. 0 for texts and lists, which store their own length. */
const SIZES = [1, 1, 2, 2, 4, 4, 4, 1, 0, 0, 8, 8, 8];
const TEXT = 8;
const LIST = 9;
/** Positions after the file's magic number and version. */
const TENSOR_COUNT_AT = 8;
const FIELD_COUNT_AT = 16;

/** The chat template in a GGUF file, or "" without one. The end-of-reply token is replaced by its text. */
export async function chatTemplateOf(file: string): Promise<string> {
  const fields = await readFields(file);
  const [tokens, end] = [fields.find('tokenizer.ggml.tokens'), fields.find('tokenizer.ggml.eos_token_id')];
  const eos = tokens === undefined || end === undefined ? '' : fields.itemOf(tokens, fields.number(end));
  const template = fields.find('tokenizer.chat_template');
  return template === undefined ? '' : fields.text(template).replaceAll('eos_token', () => eos);
}

/** The context length that the model in a GGUF file was trained for. */
export async function contextLengthOf(file: string): Promise<number> {
  const fields = await readFields(file);
  const family = fields.find('general.architecture');
  const length = family === undefined ? undefined : fields.find(`${fields.text(family)}.context_length`);
  if (length === undefined) throw new Error('The model does not say how long its context is.');
  return fields.number(length);
}

/** Throws for a damaged file, for which the library's own reader may take all memory and never return. */
export async function checkHeader(file: string): Promise<void> {
  await readFields(file);
}

async function readFields(file: string): Promise<Fields> {
  const handle = await open(file);
  try {
    const { size } = await handle.stat();
    for (let room = USUAL_HEAD; ; room *= 4) {
      const head = Buffer.alloc(Math.min(room, size));
      await handle.read(head, 0, head.length, 0);
      try {
        return new Fields(head);
      } catch (error) {
        if (room >= Math.min(LARGEST_HEAD, size)) throw error;
      }
    }
  } finally {
    await handle.close();
  }
}

/** The metadata fields of a GGUF file. Throws a `RangeError` if they or the list of tensors are damaged. */
class Fields {
  private readonly places = new Map<string, number>();

  constructor(private readonly head: Buffer) {
    let at = FIELD_COUNT_AT + 8;
    for (let left = this.length(FIELD_COUNT_AT); left > 0; left--) {
      const type = this.endOfName(at);
      this.places.set(this.text(at), type + 4);
      at = this.endOf(this.number(type), type + 4);
    }
    for (let left = this.length(TENSOR_COUNT_AT); left > 0; left--) {
      const sizes = this.endOfName(at);
      at = sizes + 4 + 8 * this.number(sizes) + 12;
    }
    if (at > head.length) throw new RangeError('The file ends too early');
  }

  /** The position of a field's value. */
  find(name: string): number | undefined {
    return this.places.get(name);
  }

  number(at: number): number {
    return this.head.readUInt32LE(at);
  }

  text(at: number): string {
    return this.head.toString('utf8', at + 8, this.endOfText(at));
  }

  /** An entry of a list of texts. */
  itemOf(list: number, index: number): string {
    let at = list + 12;
    for (let passed = 0; passed < index; passed++) at = this.endOfText(at);
    return this.text(at);
  }

  private length(at: number): number {
    return Number(this.head.readBigUInt64LE(at));
  }

  /** Where a copy was interrupted, the rest of the file can be zeros. */
  private endOfName(at: number): number {
    if (this.length(at) === 0) throw new RangeError('A name is missing');
    return this.endOfText(at);
  }

  private endOfText(at: number): number {
    return at + 8 + this.length(at);
  }

  private endOf(type: number, at: number): number {
    if (type === TEXT) return this.endOfText(at);
    if (type !== LIST) return at + sizeOf(type);
    const [itemType, count] = [this.number(at), this.length(at + 4)];
    if (itemType !== TEXT) return at + 12 + count * sizeOf(itemType);
    let end = at + 12;
    for (let passed = 0; passed < count; passed++) end = this.endOfText(end);
    return end;
  }
}

function sizeOf(type: number): number {
  const size = SIZES[type];
  if (!size) throw new RangeError(`There is no value of the type ${type}`);
  return size;
}
