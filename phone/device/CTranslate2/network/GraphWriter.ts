/*
 * Builds an ONNX graph in memory from the weights of a "model.bin" and returns it as the bytes of
 * an ONNX file. Callers declare inputs, chain methods such as `embed`, `part` and `dense` by
 * passing on the names these return, declare outputs, and call `file` last. No tokens are
 * processed here: the methods append nodes, and the order of calls becomes the order of the nodes.
 * Weights become constants on the way. Matrices of dense layers are transposed, and 8-bit weights
 * with a scale stay in 8 bits, with their step sizes next to them.
 */
import { type Attribute, FLOAT, INT8, INT64, node, onnxFile, type Piece, tensor, value } from '../../onnx/onnxFile.ts';
import { floatsOf, INT8 as STORED_INT8, type Weight, type Weights } from './readWeights.ts';

/** Operations of ONNX Runtime that aren't part of the ONNX standard. */
const EXTRA = ['DynamicQuantizeMatMul', 'Gelu'];

/** Numbers of the activation functions in the file format. */
const RELU = 0;
const SWISH = 2;
const GELU = 3;

/**
 * Converts one half of a model (encoder or decoder) to an ONNX graph. Its tensors have one row for each token (encoder) or
 * beam (decoder). Each operation returns the name of its output.
 */
export class GraphWriter {
  /** Numbers per row. */
  readonly size: number;
  readonly heads: number;
  readonly layers: number;
  private readonly nodes: Piece[] = [];
  /**
   * Keyed by name, and the first tensor under a name stays. Layers can thereby share factors and
   * shapes, but two different tensors must not get the same name.
   */
  private readonly constants = new Map<string, Piece>();
  private readonly inputs: Piece[] = [];
  private readonly outputs: Piece[] = [];
  private made = 0;

  constructor(
    private readonly weights: Weights,
    private readonly side: 'encoder' | 'decoder',
  ) {
    // The encoder's graph takes its row size from the decoder's embeddings too, so both halves
    // agree on it.
    this.size = this.weight('decoder/embeddings/weight').shape[1] as number;
    this.heads = this.setting('num_heads', 8);
    // The pattern ends at "weight", because a "weight_scale" beside it would otherwise count the
    // same layer twice.
    const layer = new RegExp(`^${side}/layer_\\d+/ffn/linear_0/weight$`);
    this.layers = [...weights.keys()].filter((name) => layer.test(name)).length;
  }

  /**
   * Must be a whole number, since it's used in shapes: rows of 1024 numbers with 16 heads give 64.
   */
  get headSize(): number {
    return this.size / this.heads;
  }

  file(): Uint8Array {
    const { nodes, inputs, outputs } = this;
    return onnxFile({ nodes, constants: [...this.constants.values()], inputs, outputs });
  }

  has(name: string): boolean {
    return this.weights.has(name);
  }

  weight(name: string): Weight {
    const weight = this.weights.get(name);
    if (!weight) throw new Error(`model.bin has no "${name}"`);
    return weight;
  }

  input(name: string, type: number, dims: (number | string)[]): string {
    this.inputs.push(value(name, type, dims));
    return name;
  }

  /**
   * Operations get generated names such as "v12", so an Identity node gives the result the name
   * that users of the graph ask for.
   */
  output(name: string, from: string, dims: (number | string)[]): void {
    this.nodes.push(node('Identity', [from], [name]));
    this.outputs.push(value(name, FLOAT, dims));
  }

  /**
   * ONNX wants each node after those that produce its inputs. Nested calls keep this order,
   * because JavaScript evaluates the arguments first, which appends their nodes first.
   */
  do(operation: string, inputs: string[], attributes?: Record<string, Attribute>): string {
    const name = this.nextName();
    this.nodes.push(node(operation, inputs, [name], attributes, EXTRA.includes(operation)));
    return name;
  }

  integers(name: string, values: number[]): string {
    return this.constant(name, INT64, [values.length], values);
  }

  /** Token embeddings with position encodings. */
  embed(tokens: string, positions: string): string {
    const name = this.has(`${this.side}/embeddings_0/weight`) ? 'embeddings_0' : 'embeddings';
    let rows = this.scaled(this.rowsOf(`${this.side}/${name}`, tokens), this.embeddingScale());
    if (this.setting('start_from_zero_embedding', 0)) {
      // Position 0 gives the factor 0 and later positions give 1, so the start token contributes
      // only its position encoding.
      const isLater = this.do('Min', [positions, this.integers('one', [1])]);
      rows = this.do('Mul', [rows, this.do('Cast', [isLater], { to: { int: FLOAT } })]);
    }
    const encodings = this.weight(`${this.side}/position_encodings/encodings`);
    const places = this.constant('encodings', FLOAT, encodings.shape, floatsOf(encodings));
    // The decoder passes a single position, whose one row is added to all beams by broadcasting.
    // The encoder passes a position for each token.
    rows = this.do('Add', [rows, this.do('Gather', [places, positions])]);
    return this.norm(rows, `${this.side}/layernorm_embedding`);
  }

  /**
   * The file stores a matrix as [outputs, inputs], but with the rows on the left the product needs
   * [inputs, outputs], hence the transposition. If there is a scale, the matrix stays in 8 bits
   * with one step per output, and ONNX Runtime quantizes the rows during the run.
   */
  dense(rows: string, name: string): string {
    const weight = this.weight(`${name}/weight`);
    const [height = 0, width = 0] = weight.shape;
    const scale = this.weights.get(`${name}/weight_scale`);
    const bias = this.weights.get(`${name}/bias`);
    const biases = bias ? [this.constant(`${name}/bias`, FLOAT, [height], floatsOf(bias))] : [];
    if (!scale) {
      const turned = transposed(floatsOf(weight), height, width);
      const product = this.do('MatMul', [rows, this.constant(`${name}/weight`, FLOAT, [width, height], turned)]);
      return bias ? this.do('Add', [product, ...biases]) : product;
    }
    const turned = transposed(wholeNumbers(weight), height, width);
    const steps = this.constant(`${name}/step`, FLOAT, [height], stepsOf(scale));
    const factors = this.constant(`${name}/weight`, INT8, [width, height], turned);
    // The bias is the fifth input of this operation, so one entry has to stand between the steps
    // and the bias.
    return this.do('DynamicQuantizeMatMul', [rows, factors, steps, ...(bias ? ['', ...biases] : [])]);
  }

  /**
   * Returns the rows unchanged if the model has no such norm, so callers can ask for optional
   * ones. A wrong name therefore raises no error.
   */
  norm(rows: string, name: string): string {
    if (!this.has(`${name}/gamma`)) return rows;
    const parts = ['gamma', 'beta'].map((part) =>
      this.constant(`${name}/${part}`, FLOAT, [this.size], floatsOf(this.weight(`${name}/${part}`))),
    );
    return this.do('LayerNormalization', [rows, ...parts], { axis: { int: -1 } });
  }

  /** Splits each row into equal parts. */
  split(rows: string, parts: number): string[] {
    const names = Array.from({ length: parts }, () => this.nextName()) as [string, ...string[]];
    this.nodes.push(node('Split', [rows], names, { axis: { int: 1 } }));
    return names;
  }

  /**
   * The name contains the dimensions, so equal shapes share one constant. ONNX computes a
   * dimension of -1 from the others.
   */
  shape(from: string, dims: number[]): string {
    return this.do('Reshape', [from, this.integers(`shape ${dims}`, dims)]);
  }

  turn(from: string, order: number[]): string {
    return this.do('Transpose', [from], { perm: { ints: order } });
  }

  /** Reshapes rows to [heads, rows, head size], or to another order of these three. */
  byHead(rows: string, order = [1, 0, 2]): string {
    // With 16 heads, [n, 1024] becomes [n, 16, 64] and then [16, n, 64]. The order [1, 2, 0] gives
    // [16, 64, n] instead, the form in which `attend` takes keys.
    return this.turn(this.shape(rows, [-1, this.heads, this.headSize]), order);
  }

  /** Reverses `byHead`. */
  joined(parts: string): string {
    return this.shape(this.turn(parts, [1, 0, 2]), [-1, this.size]);
  }

  /**
   * The last two dimensions of the keys must be swapped already, so that the product has one score
   * for each pair of query and key. A head size of 64 scales the scores by 0.125. The softmax then
   * makes the scores of each query add up to 1.
   */
  attend(query: string, turnedKeys: string, values: string): string {
    const scores = this.scaled(this.do('MatMul', [query, turnedKeys]), 1 / Math.sqrt(this.headSize));
    return this.do('MatMul', [this.do('Softmax', [scores], { axis: { int: -1 } }), values]);
  }

  /** A sub-layer with its residual connection. The norm comes before or after it. */
  part(rows: string, name: string, inner: (rows: string) => string): string {
    const norm = `${name}/layer_norm`;
    // With the norm first, the sum uses the rows as they were before the norm. Both ways call
    // `inner` exactly once, which matters because it may declare inputs of the graph.
    if (this.setting('pre_norm', 1)) return this.do('Add', [rows, inner(this.norm(rows, norm))]);
    return this.norm(this.do('Add', [rows, inner(rows)]), norm);
  }

  feedForward(rows: string, name: string): string {
    return this.part(rows, name, (x) =>
      this.dense(this.activated(this.dense(x, `${name}/linear_0`)), `${name}/linear_1`),
    );
  }

  /**
   * A model without this setting gets ReLU. A number other than the three known ones stops the
   * conversion.
   */
  private activated(x: string): string {
    const kind = this.setting('activation', RELU);
    if (kind === RELU) return this.do('Relu', [x]);
    if (kind === SWISH) return this.do('Mul', [x, this.do('Sigmoid', [x])]);
    if (kind === GELU) return this.do('Gelu', [x]);
    throw new Error(`model.bin asks for an activation that isn't known here (${kind})`);
  }

  /**
   * An 8-bit table has one step per token, so the same tokens select rows from the table and from
   * the steps. The cast comes after the lookup, so only the selected rows are converted to floats.
   */
  private rowsOf(name: string, tokens: string): string {
    const weight = this.weight(`${name}/weight`);
    const scale = this.weights.get(`${name}/weight_scale`);
    if (!scale) {
      return this.do('Gather', [this.constant('embeddings', FLOAT, weight.shape, floatsOf(weight)), tokens]);
    }
    const table = this.constant('embeddings', INT8, weight.shape, wholeNumbers(weight));
    const rows = this.do('Cast', [this.do('Gather', [table, tokens])], { to: { int: FLOAT } });
    const steps = this.constant('embedding steps', FLOAT, [weight.shape[0] as number, 1], stepsOf(scale));
    return this.do('Mul', [rows, this.do('Gather', [steps, tokens])]);
  }

  /** The file contains either the factor itself, or a flag for the usual factor. */
  private embeddingScale(): number {
    const usual = Math.sqrt(this.size);
    const stored = this.weights.get(`${this.side}/scale_embeddings`);
    if (!stored) return usual;
    const [scale] = floatsOf(stored);
    // A flag of 1 gives the square root of the row size, for example 32 for 1024, and 0 gives 1.
    if (stored.type === STORED_INT8) return scale ? usual : 1;
    return scale || 1;
  }

  private scaled(x: string, by: number): string {
    return by === 1 ? x : this.do('Mul', [x, this.constant(`factor ${by}`, FLOAT, [], [by])]);
  }

  private setting(name: string, otherwise: number): number {
    const weight = this.weights.get(`${this.side}/${name}`);
    // A stored 0 is kept, because it's a real value for flags such as "pre_norm". Only a missing
    // setting gets the default.
    return (weight && floatsOf(weight)[0]) ?? otherwise;
  }

  private constant(name: string, type: number, dims: number[], data: number[] | Float32Array | Int8Array): string {
    if (!this.constants.has(name)) this.constants.set(name, tensor(name, type, dims, data));
    return name;
  }

  private nextName(): string {
    return `v${this.made++}`;
  }
}

/**
 * Returns a view on the weight's bytes, not a copy. Other types must fail here, since the graph
 * declares these tensors as INT8.
 */
function wholeNumbers({ type, bytes }: Weight): Int8Array {
  if (type !== STORED_INT8) throw new Error('Of the models in whole numbers only those of 8 bits can be read');
  return new Int8Array(bytes.buffer, bytes.byteOffset, bytes.length);
}

/**
 * The floats were multiplied by the scale, while ONNX wants the size of one step. A scale of 64
 * gives 0.015625, so the whole number 32 means 0.5.
 */
const stepsOf = (scale: Weight): Float32Array => floatsOf(scale).map((one) => 1 / one);

/** Transposes a matrix, in blocks that fit the processor's cache. */
function transposed<Numbers extends Float32Array | Int8Array>(from: Numbers, height: number, width: number): Numbers {
  const BLOCK = 64;
  const to = new (from.constructor as new (length: number) => Numbers)(from.length);
  for (let top = 0; top < height; top += BLOCK) {
    for (let left = 0; left < width; left += BLOCK) {
      const bottom = Math.min(top + BLOCK, height);
      const right = Math.min(left + BLOCK, width);
      for (let x = left; x < right; x++) {
        // In a matrix of height 2 and width 3, the number in row 0, column 2 moves from index 2 to
        // index 2 * 2 + 0 = 4.
        for (let y = top; y < bottom; y++) to[x * height + y] = from[y * width + x] as number;
      }
    }
  }
  return to;
}
