import {
  type Attribute,
  FLOAT,
  INT32,
  INT64,
  node,
  onnxPieces,
  type Piece,
  tensor,
  tensorOf,
  UINT8,
  value,
} from '../onnxFile.ts';
import type { Safetensors } from './Safetensors.ts';

type Numbers = Float32Array | Uint8Array;

/** Data that is only read when it is written to the file. */
export interface LaterBytes {
  length: number;
  read(): AsyncIterable<Numbers> | Iterable<Numbers>;
}

/** Operations of ONNX Runtime that aren't part of the ONNX standard. */
const EXTRA = ['DynamicQuantizeMatMul', 'MultiHeadAttention', 'Gelu'];
/** Size of an attention head. It is the same in the base and the large model. */
const HEAD_SIZE = 64;
/** The byte value that represents 0. Signed bytes would be faster, but their sums overflow on many processors. */
const MIDDLE = 128;
const LARGEST = 127;

const EMBEDDINGS = 'roberta.embeddings';

/**
 * Converts a text classifier of the RoBERTa family to an ONNX graph. Quantises the matrices to bytes with a scale for
 * each row, which is faster and needs a quarter of the space.
 */
export class ClassifierWriter {
  private readonly nodes: Piece[] = [];
  private readonly constants: Piece<LaterBytes>[] = [];

  constructor(private readonly weights: Safetensors) {}

  write(): Piece<LaterBytes> {
    const words = `${EMBEDDINGS}.word_embeddings`;
    const heads = (this.weights.shape(`${words}.weight`)[1] ?? 0) / HEAD_SIZE;
    const places = this.do('Add', [
      this.exact(`${EMBEDDINGS}.position_embeddings.weight`),
      this.exact(`${EMBEDDINGS}.token_type_embeddings.weight`),
    ]);
    let x = this.norm(this.lookUp(words), this.do('Gather', [places, this.countPlaces()]), `${EMBEDDINGS}.LayerNorm`);
    const mask = this.do('Cast', ['attention_mask'], { to: { int: INT32 } });
    for (let layer = 0; this.weights.has(`roberta.encoder.layer.${layer}.output.dense.weight`); layer++) {
      x = this.layer(x, `roberta.encoder.layer.${layer}`, mask, heads);
    }
    this.judge(this.do('Gather', [x, this.integer(0)], { axis: { int: 1 } }));
    const labels = this.weights.shape('classifier.out_proj.weight')[0] ?? 0;
    return onnxPieces({
      nodes: this.nodes,
      constants: this.constants,
      inputs: ['input_ids', 'attention_mask'].map((name) => value(name, INT64, ['batch', 'length'])),
      outputs: [value('logits', FLOAT, ['batch', labels])],
    });
  }

  /** Positions start at 2, because 0 and 1 are reserved for padding. */
  private countPlaces(): string {
    const counted = this.do('CumSum', ['attention_mask', this.integer(1)]);
    return this.do('Add', [this.do('Mul', [counted, 'attention_mask']), this.integer(1)]);
  }

  private layer(x: string, name: string, mask: string, heads: number): string {
    const parts = ['query', 'key', 'value'].map((part) => `${name}.attention.self.${part}`);
    const outputs = parts.map((part) => `${part} part`) as [string, ...string[]];
    this.nodes.push(node('Split', [this.dense(x, ...parts)], outputs, { axis: { int: 2 } }));
    const seen = this.do('MultiHeadAttention', [...outputs, '', mask], { num_heads: { int: heads } });
    const attended = this.norm(
      this.dense(seen, `${name}.attention.output.dense`),
      x,
      `${name}.attention.output.LayerNorm`,
    );
    const thought = this.do('Gelu', [this.dense(attended, `${name}.intermediate.dense`)]);
    return this.norm(this.dense(thought, `${name}.output.dense`), attended, `${name}.output.LayerNorm`);
  }

  /** The last two layers aren't quantised, because they are small and important. */
  private judge(first: string): void {
    const inputs = (x: string, name: string) => [x, this.exact(`${name}.weight`), this.exact(`${name}.bias`)];
    const transB = { int: 1 };
    const x = this.do('Tanh', [this.do('Gemm', inputs(first, 'classifier.dense'), { transB })]);
    this.nodes.push(node('Gemm', inputs(x, 'classifier.out_proj'), ['logits'], { transB }));
  }

  private do(operation: string, inputs: string[], attributes?: Record<string, Attribute>): string {
    const name = `v${this.nodes.length}`;
    this.nodes.push(node(operation, inputs, [name], attributes, EXTRA.includes(operation)));
    return name;
  }

  private norm(x: string, y: string, name: string): string {
    const parts = [this.exact(`${name}.weight`), this.exact(`${name}.bias`)];
    return this.do('LayerNormalization', [this.do('Add', [x, y]), ...parts], { epsilon: { float: 1e-5 } });
  }

  /** Applies several layers to the same input and concatenates the results. */
  private dense(x: string, ...names: string[]): string {
    const { bytes, scales, rows } = this.rounded(names.map((name) => `${name}.weight`));
    const bias = this.exact(...names.map((name) => `${name}.bias`));
    const middles = this.constant(UINT8, [rows], rows, () => [new Uint8Array(rows).fill(MIDDLE)]);
    return this.do('DynamicQuantizeMatMul', [x, this.do('Transpose', [bytes]), scales, middles, bias]);
  }

  private lookUp(name: string): string {
    const { bytes, scales } = this.rounded([`${name}.weight`]);
    const one = this.number(1);
    const middle = this.constant(UINT8, [], 1, () => [Uint8Array.of(MIDDLE)]);
    const row = this.do('DequantizeLinear', [this.do('Gather', [bytes, 'input_ids']), one, middle]);
    const scale = this.do('Unsqueeze', [this.do('Gather', [scales, 'input_ids']), this.integer(2, [1])]);
    return this.do('Mul', [row, scale]);
  }

  /** Concatenates tensors without quantising them. */
  private exact(...names: string[]): string {
    const { weights } = this;
    const [height = 0, ...rest] = weights.shape(names[0] as string);
    const dims = [height * names.length, ...rest];
    const length = 4 * dims.reduce((product, size) => product * size, 1);
    return this.constant(FLOAT, dims, length, async function* () {
      for (const name of names) yield* weights.rows(name);
    });
  }

  /** Concatenates tensors and quantises them. */
  private rounded(names: string[]): { bytes: string; scales: string; rows: number } {
    const { weights } = this;
    const [height = 0, width = 0] = weights.shape(names[0] as string);
    const rows = height * names.length;
    const found = new Float32Array(rows);
    const bytes = this.constant(UINT8, [rows, width], rows * width, async function* () {
      let row = 0;
      for (const name of names) {
        for await (const block of weights.rows(name)) {
          yield round(block, width, found.subarray(row));
          row += block.length / width;
        }
      }
    });
    // The scales are written after the bytes, so they are known by then.
    return { bytes, scales: this.constant(FLOAT, [rows], 4 * rows, () => [found]), rows };
  }

  private constant(type: number, dims: number[], length: number, read: LaterBytes['read']): string {
    const name = `c${this.constants.length}`;
    this.constants.push(tensorOf<LaterBytes>(name, type, dims, [{ length, read }]));
    return name;
  }

  private integer(number: number, dims: number[] = []): string {
    const name = `c${this.constants.length}`;
    this.constants.push(tensor(name, INT64, dims, [number]));
    return name;
  }

  private number(number: number): string {
    const name = `c${this.constants.length}`;
    this.constants.push(tensor(name, FLOAT, [], [number]));
    return name;
  }
}

/** Quantises each row to bytes and stores its scale. */
function round(values: Float32Array, width: number, scales: Float32Array): Uint8Array {
  const bytes = new Uint8Array(values.length);
  for (let row = 0; row * width < values.length; row++) {
    const start = row * width;
    let largest = 0;
    for (let i = start; i < start + width; i++) largest = Math.max(largest, Math.abs(values[i] as number));
    scales[row] = largest / LARGEST;
    const factor = largest && LARGEST / largest;
    for (let i = start; i < start + width; i++) bytes[i] = Math.round((values[i] as number) * factor) + MIDDLE;
  }
  return bytes;
}
