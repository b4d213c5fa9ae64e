/** Converts an ncnn network (a ".param" and a ".bin" file) to ONNX. */
import { readFile } from 'node:fs/promises';
import { type Attribute, FLOAT, node, onnxFile, type Piece, tensor, value } from '../onnx/onnxFile.ts';
import { NcnnWeights } from './NcnnWeights.ts';

const FIRST_LINE = '7767517';
/** Colour channels of a picture. */
const CHANNELS = 3;
/** The key of a list is this number plus the setting's number, negated. */
const LIST = 23_300;

/**
 * The finished ONNX file, with the names under which its picture is fed in and fetched.
 */
export interface ReadNetwork {
  model: Uint8Array;
  input: string;
  output: string;
}

/**
 * One row of the ".param" file. Settings have numbers instead of names, and a row may leave some
 * out, so each caller passes the default of its own layer kind.
 */
interface Layer {
  name: string;
  inputs: string[];
  outputs: [string, ...string[]];
  /** Returns the setting with this number, or `usual`. */
  setting(number: number, usual: number): number;
  /**
   * Empty if the setting is missing. For "-23310=1,0.2", `list(10)` looks up -23300 - 10 and
   * returns [0.2].
   */
  list(number: number): number[];
}

export async function readNcnn(paramFile: string, binFile: string): Promise<ReadNetwork> {
  // The second line holds ncnn's counts of layers and blobs. It is skipped, since the rows can be
  // read without them.
  const [firstLine, , ...rows] = (await readFile(paramFile, 'utf8')).trim().split(/\r?\n/);
  if (firstLine?.trim() !== FIRST_LINE)
    throw new Error('The upscaler model is damaged: its ".param" file is another one.');
  // The weights are asked for by amount and without a position, so the layers have to be added in
  // the order of the file.
  const writer = new NetworkWriter(new NcnnWeights(await readFile(binFile)));
  let input = '';
  let output = '';
  for (const row of rows) {
    const [kind = '', ...rest] = row.trim().split(/\s+/);
    const layer = readLayer(rest);
    // Overwritten by each row, so in the end it is the first output of the last row, which is
    // taken as the output of the network.
    [output] = layer.outputs;
    // An input layer becomes no node. Its output name is what the following layers read, so it
    // serves as the name of the graph's input.
    if (kind === 'Input') input = output;
    else writer.add(kind, layer);
  }
  return { model: writer.file(input, output), input, output };
}

/** Parses a line such as "NAME 2 1 IN1 IN2 OUT 0=64 1=3 -23310=1,0.2". */
function readLayer([name = '', inputCount, outputCount, ...rest]: string[]): Layer {
  // In the example above, `rest` begins with IN1, so the outputs start at index 2 and the settings
  // at index 2 + 1 = 3.
  const firstOutput = Number(inputCount);
  const firstSetting = firstOutput + Number(outputCount);
  const settings = new Map(rest.slice(firstSetting).map((text) => text.split('=') as [string, string]));
  return {
    name,
    inputs: rest.slice(0, firstOutput),
    outputs: rest.slice(firstOutput, firstSetting) as [string, ...string[]],
    // The default stands in for a missing setting only. A written 0 stays 0.
    setting: (number, usual) => Number(settings.get(String(number)) ?? usual),
    // The first value is the length of the list.
    list: (number) => (settings.get(String(-LIST - number)) ?? '').split(',').slice(1).map(Number),
  };
}

/**
 * The position in this list is the number that a BinaryOp has in its setting 0.
 */
const SUMS = ['Add', 'Sub', 'Mul', 'Div'];
const RESIZES: Record<number, string> = { 1: 'nearest', 2: 'linear', 3: 'cubic' };

/**
 * Collects nodes and constants while layers are added. `file` puts them together, so it has to
 * come after the last `add`.
 */
class NetworkWriter {
  private readonly nodes: Piece[] = [];
  private readonly constants: Piece[] = [];

  constructor(private readonly weights: NcnnWeights) {}

  file(input: string, output: string): Uint8Array {
    const { nodes, constants } = this;
    // Height and width are names instead of numbers, which lets the network take pictures of any
    // size, one at a time.
    const inputs = [value(input, FLOAT, [1, CHANNELS, 'height', 'width'])];
    const outputs = [value(output, FLOAT, [1, CHANNELS, 'new height', 'new width'])];
    return onnxFile({ nodes, constants, inputs, outputs });
  }

  add(kind: string, layer: Layer): void {
    const write = this.kinds[kind];
    if (!write) throw new Error(`The upscaler model has a layer of the kind "${kind}", which is not supported.`);
    write(layer);
  }

  /**
   * Arrow functions keep `this`, which `add` relies on when it calls them without the object.
   */
  private readonly kinds: Record<string, (layer: Layer) => void> = {
    // Gives the same data several names, because later layers refer to each copy by its own.
    Split: ({ inputs, outputs }) => {
      for (const output of outputs) this.do('Identity', inputs, output);
    },
    Convolution: (layer) => this.convolve(layer),
    ReLU: ({ inputs, outputs: [output], setting }) => this.activate(inputs, output, setting(0, 0)),
    PReLU: ({ name, inputs, outputs: [output], setting }) => {
      const count = setting(0, 0);
      // The shape [count, 1, 1] spreads one slope over the whole height and width of its channel.
      const slopes = this.constant(`${name} slopes`, [count, 1, 1], this.weights.floats(count));
      this.do('PRelu', [...inputs, slopes], output);
    },
    Concat: ({ inputs, outputs: [output], setting }) => {
      // ONNX has an additional first dimension for the batch.
      this.do('Concat', inputs, output, { axis: { int: setting(0, 0) + 1 } });
    },
    BinaryOp: ({ name, inputs, outputs: [output], setting }) => {
      const operation = SUMS[setting(0, 0)];
      if (!operation) throw new Error(`The upscaler model has a sum that is not supported (${setting(0, 0)}).`);
      // With setting 1 the second operand is the number in setting 2, not another layer's output.
      // Empty dimensions make it a scalar.
      const number = setting(1, 0) ? [this.constant(`${name} number`, [], [setting(2, 0)])] : [];
      this.do(operation, [...inputs, ...number], output);
    },
    // A weighted sum. With the shares 1 and 0.2, the first input goes in directly and the second
    // through a "Mul" node. Inputs without a share count as 1.
    Eltwise: ({ name, inputs, outputs: [output], setting, list }) => {
      if (setting(0, 0) !== 1)
        throw new Error(`The upscaler model has a sum that is not supported (${setting(0, 0)}).`);
      const shares = list(1);
      const parts = inputs.map((input, i) => {
        const share = shares[i] ?? 1;
        if (share === 1) return input;
        return this.do('Mul', [input, this.constant(`${name} share ${i}`, [], [share])], `${name} part ${i}`);
      });
      this.do('Sum', parts, output);
    },
    Interp: ({ name, inputs, outputs: [output], setting }) => {
      const mode = RESIZES[setting(0, 0)] ?? '';
      // Batch and channels keep their size. Setting 1 scales the height and setting 2 the width.
      const scales = this.constant(`${name} scales`, [4], [1, 1, setting(1, 1), setting(2, 1)]);
      // With "asymmetric" and "floor", enlarging twofold makes the output pixels 0, 1, 2, 3 read
      // the input pixels 0, 0, 1, 1.
      const isNearest = mode === 'nearest';
      this.do('Resize', [...inputs, '', scales], output, {
        mode: { text: mode },
        coordinate_transformation_mode: { text: isNearest ? 'asymmetric' : 'half_pixel' },
        ...(isNearest && { nearest_mode: { text: 'floor' } }),
      });
    },
    PixelShuffle: ({ inputs, outputs: [output], setting }) => {
      // "CRD" takes neighbouring channels for one block: with a size of 2, channels 0 to 3 become
      // the 2×2 pixels of output channel 0.
      this.do('DepthToSpace', inputs, output, { blocksize: { int: setting(0, 1) }, mode: { text: 'CRD' } });
    },
  };

  /**
   * Reads the filters before the biases, as they follow each other in the weights. Swapping the
   * two reads would give both the wrong numbers.
   */
  private convolve({ name, inputs, outputs: [output], setting, list }: Layer): void {
    const count = setting(0, 0);
    const width = setting(1, 1);
    // Without a height of its own, the filter is square.
    const height = setting(11, width);
    const size = setting(6, 0);
    const filters = this.constant(
      `${name} filters`,
      [count, size / count / width / height, height, width],
      this.weights.marked(size),
    );
    const biases = setting(5, 0) ? [this.constant(`${name} biases`, [count], this.weights.floats(count))] : [];
    const twice = (number: number, usual: number) => ({ ints: Array(2).fill(setting(number, usual)) });
    const activation = setting(9, 0);
    // With an activation the convolution writes to a name in between, so that the activation can
    // write to the name that later layers read.
    const convolved = activation ? `${output} before` : output;
    this.do('Conv', [...inputs, filters, ...biases], convolved, {
      kernel_shape: { ints: [height, width] },
      pads: { ints: Array(4).fill(setting(4, 0)) },
      strides: twice(3, 1),
      dilations: twice(2, 1),
    });
    // 0 is no activation, 1 a ReLU and 2 a leaky ReLU with its share in list 10.
    if (activation > 2) throw new Error(`The upscaler model has an activation that is not supported (${activation}).`);
    if (activation) this.activate([convolved], output, activation === 2 ? (list(10)[0] ?? 0) : 0);
  }

  /** A leaky ReLU: negative values are multiplied by `share`. */
  private activate(inputs: string[], output: string, share: number): void {
    if (share) this.do('LeakyRelu', inputs, output, { alpha: { float: share } });
    else this.do('Relu', inputs, output);
  }

  /**
   * Returns the output's name, so that a call can stand directly among the inputs of another node.
   */
  private do(operation: string, inputs: string[], output: string, attributes?: Record<string, Attribute>): string {
    this.nodes.push(node(operation, inputs, [output], attributes));
    return output;
  }

  /**
   * Names are made from the layer's name, which has to be unique for the constants not to collide.
   */
  private constant(name: string, dims: number[], data: number[] | Float32Array): string {
    this.constants.push(tensor(name, FLOAT, dims, data));
    return name;
  }
}
