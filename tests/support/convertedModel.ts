/** A translator or summariser with random weights, in the form of a converted model. */
export interface ConvertedModel {
  /** Number of tokens. */
  words: number;
  /** Maximum text length. */
  positions: number;
  /** True for the architecture of the translators, false for that of the summarisers. */
  isTranslator: boolean;
  seed: number;
  precision?: 'float32' | 'float16' | 'int8';
}

interface Stored {
  shape: number[];
  type: number;
  bytes: Uint8Array;
}

const SIZE = 8;
const HEADS = 2;
const LAYERS = 2;
const [FLOAT32, INT8, INT16, , FLOAT16] = [0, 1, 2, 3, 4] as const;

/** The content of "model.bin". */
export function convertedModel(model: ConvertedModel): Uint8Array {
  const stored = new Map<string, Stored>();
  for (const [name, { shape, values }] of randomWeights(model)) {
    if (model.precision === 'float16') stored.set(name, { shape, type: FLOAT16, bytes: halves(values) });
    else if (model.precision === 'int8' && name.endsWith('/weight')) {
      const { bytes, scale } = inWholeNumbers(values, shape[0] as number);
      stored.set(name, { shape, type: INT8, bytes });
      stored.set(`${name}_scale`, { shape: [scale.length], type: FLOAT32, bytes: new Uint8Array(scale.buffer) });
    } else stored.set(name, { shape, type: FLOAT32, bytes: new Uint8Array(values.buffer) });
  }
  const setting = (name: string, type: number, bytes: Uint8Array) => stored.set(name, { shape: [], type, bytes });
  for (const side of ['encoder', 'decoder']) {
    const scale = Float32Array.of(model.isTranslator ? Math.sqrt(SIZE) : 1);
    setting(`${side}/num_heads`, INT16, Uint8Array.of(HEADS, 0));
    setting(`${side}/pre_norm`, INT8, Uint8Array.of(0));
    setting(`${side}/activation`, INT8, Uint8Array.of(model.isTranslator ? 2 : 3));
    setting(`${side}/scale_embeddings`, FLOAT32, new Uint8Array(scale.buffer));
  }
  setting('decoder/start_from_zero_embedding', INT8, Uint8Array.of(model.isTranslator ? 1 : 0));
  const shared = ['decoder/projection/weight', 'encoder/embeddings_0/weight'];
  return Buffer.concat([
    number(6),
    text('TransformerSpec'),
    number(7),
    number(stored.size),
    ...[...stored].flatMap(([name, { shape, type, bytes }]) => [
      text(name),
      Uint8Array.of(shape.length),
      ...shape.map(number),
      Uint8Array.of(type),
      number(bytes.length),
      bytes,
    ]),
    number(shared.length),
    ...shared.flatMap((alias) => [text(alias), text('decoder/embeddings/weight')]),
  ]);
}

const number = (value: number) => new Uint8Array(Uint32Array.of(value).buffer);
const text = (content: string) => Buffer.from([content.length + 1, 0, ...Buffer.from(content), 0]);

function randomWeights({ words, positions, isTranslator, seed }: ConvertedModel) {
  const weights = new Map<string, { shape: number[]; values: Float32Array }>();
  let state = seed;
  const random = () => {
    state = (state * 16_807) % 2_147_483_647;
    return state / 2_147_483_647 - 0.5;
  };
  const add = (name: string, shape: number[], spread: number, middle = 0) => {
    const length = shape.reduce((product, size) => product * size, 1);
    weights.set(name, { shape, values: Float32Array.from({ length }, () => middle + random() * spread) });
  };
  const dense = (name: string, to: number, from: number) => {
    add(`${name}/weight`, [to, from], 4 / Math.sqrt(from));
    add(`${name}/bias`, [to], 0.5);
  };
  const norm = (name: string) => {
    add(`${name}/gamma`, [SIZE], 0.4, 1);
    add(`${name}/beta`, [SIZE], 0.4);
  };
  add('decoder/embeddings/weight', [words, SIZE], 1.5);
  for (const side of ['encoder', 'decoder']) {
    add(`${side}/position_encodings/encodings`, [positions, SIZE], 1);
    if (!isTranslator) norm(`${side}/layernorm_embedding`);
    for (let i = 0; i < LAYERS; i++) {
      const layer = `${side}/layer_${i}`;
      dense(`${layer}/self_attention/linear_0`, 3 * SIZE, SIZE);
      dense(`${layer}/self_attention/linear_1`, SIZE, SIZE);
      norm(`${layer}/self_attention/layer_norm`);
      if (side === 'decoder') {
        dense(`${layer}/attention/linear_0`, SIZE, SIZE);
        dense(`${layer}/attention/linear_1`, 2 * SIZE, SIZE);
        dense(`${layer}/attention/linear_2`, SIZE, SIZE);
        norm(`${layer}/attention/layer_norm`);
      }
      dense(`${layer}/ffn/linear_0`, 2 * SIZE, SIZE);
      dense(`${layer}/ffn/linear_1`, SIZE, 2 * SIZE);
      norm(`${layer}/ffn/layer_norm`);
    }
  }
  if (isTranslator) add('decoder/projection/bias', [words], 1);
  return weights;
}

/** 16-bit floats. Very small numbers become 0. */
function halves(values: Float32Array): Uint8Array {
  const bits = new Uint32Array(values.buffer);
  const cut = Uint16Array.from(bits, (one, i) => {
    if (Math.abs(values[i] as number) < 2 ** -14) return 0;
    return ((one >>> 16) & 0x8000) | (((one & 0x7fff_ffff) >>> 13) - (112 << 10));
  });
  return new Uint8Array(cut.buffer);
}

/** Each row has its own scale, so that its largest number becomes 127. */
function inWholeNumbers(values: Float32Array, rows: number): { bytes: Uint8Array; scale: Float32Array } {
  const width = values.length / rows;
  const scale = Float32Array.from({ length: rows }, (_, row) => {
    const numbers = values.subarray(row * width, (row + 1) * width);
    return 127 / Math.max(...numbers.map(Math.abs));
  });
  const whole = Int8Array.from(values, (one, i) => Math.round(one * (scale[Math.floor(i / width)] as number)));
  return { bytes: new Uint8Array(whole.buffer), scale };
}
