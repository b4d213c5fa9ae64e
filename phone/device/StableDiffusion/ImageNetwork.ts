/*
 * Wraps one ONNX session so that callers deal only in `Float32Array` values with a shape. `run`
 * asks the session which inputs it declares, builds tensors of the declared types, and turns the
 * results back into checked floats. The instance holds the session until `close`, so it must be
 * closed when its work is done and not run afterwards.
 */
import { basename, join } from 'node:path';
import { InferenceSession, Tensor } from 'onnxruntime-node';
import { WITHOUT_SPINNING } from '../shared/background.ts';
import { fromHalves, toHalves } from '../shared/halfFloats.ts';

/**
 * Whole numbers such as ids also travel as floats, which is exact up to 2 ** 24.
 */
export interface Numbers {
  values: Float32Array;
  shape: readonly number[];
}

/** One network of an image model. Converts numbers to and from the types that the file uses. */
export class ImageNetwork {
  private constructor(private readonly session: InferenceSession) {}

  static async open(folder: string, threads: number): Promise<ImageNetwork> {
    const session = await InferenceSession.create(join(folder, 'model.onnx'), {
      intraOpNumThreads: threads,
      // "all" takes 30 seconds instead of 5 and isn't faster afterwards.
      graphOptimizationLevel: 'extended',
      enableMemPattern: false,
      logSeverityLevel: 4,
      extra: WITHOUT_SPINNING,
    }).catch((error: Error) => {
      // Allocation failures pass unchanged, so that too little memory isn't reported as a damaged
      // file.
      if (/alloc/i.test(error.message)) throw error;
      throw new Error(
        `The image model's "${basename(folder)}/model.onnx" can't be loaded. It may be damaged, or the data file beside it is missing.`,
      );
    });
    return new ImageNetwork(session);
  }

  get outputs(): readonly string[] {
    return this.session.outputNames;
  }

  /** Returns the outputs in the order of `wanted`. */
  async run(given: Record<string, Numbers>, ...wanted: string[]): Promise<Numbers[]> {
    // Follows the inputs that the file declares: surplus entries in `given` are ignored, and a
    // declared input without numbers fails before the network runs.
    const inputs = this.session.inputMetadata.map((input) => {
      const numbers = given[input.name];
      if (!numbers || !input.isTensor) {
        throw new Error(`The image model wants an input "${input.name}", which is not supported.`);
      }
      return [input.name, tensorOf(numbers, input.type, input.shape.length)];
    });
    const results = await this.session.run(Object.fromEntries(inputs), wanted);
    return wanted.map((name) => numbersOf(results[name] as Tensor));
  }

  close(): Promise<void> {
    return this.session.release();
  }
}

function tensorOf({ values, shape }: Numbers, type: string, dimensions: number): Tensor {
  // Some files expect a scalar instead of a list with one number.
  const dims = dimensions ? shape : [];
  if (type === 'float32') return new Tensor(type, values, dims);
  if (type === 'float16') return new Tensor(type, toHalves(values), dims);
  // Rounded first, because the conversion would cut off the fraction and turn 980.9999 into 980.
  if (type === 'int32') return new Tensor(type, Int32Array.from(values, Math.round), dims);
  if (type === 'int64') {
    // `BigInt` throws on a fraction, so rounding is required here. The plain array in between is
    // needed because a `Float32Array` can't hold the mapped values.
    return new Tensor(type, BigInt64Array.from(Array.from(values, (value) => BigInt(Math.round(value)))), dims);
  }
  throw new Error(`The image model wants numbers of type "${type}", which is not supported.`);
}

function numbersOf({ type, data, dims }: Tensor): Numbers {
  // The data may be a view into a larger buffer, so its offset must be kept. `length` counts
  // elements, not bytes, which suits both element sizes.
  const { buffer, byteOffset, length } = data as Uint16Array;
  const values = type === 'float16' ? fromHalves(new Uint16Array(buffer, byteOffset, length)) : (data as Float32Array);
  // One NaN or infinity rejects the whole output, because further calculations would spread it
  // through the picture.
  if (!values.every(Number.isFinite))
    throw new Error('The image model gave no usable numbers. Its files may be damaged.');
  return { values, shape: dims };
}
