import { InferenceSession, listSupportedBackends, Tensor } from 'onnxruntime-node';
import { NOT_LOADED, type OnnxInput, type OnnxOutput } from '../../ports/onnx.ts';
import { WITHOUT_SPINNING } from '../shared/background.ts';
import { serveThread } from '../shared/serveThread.ts';

const sessions = new Map<string, InferenceSession>();

const operations = {
  /** `model` is a real path or the file's content. */
  async load(id: string, model: string | Uint8Array, providers: readonly string[]): Promise<void> {
    const known = listSupportedBackends().map(({ name }) => name);
    const options: InferenceSession.SessionOptions = {
      executionProviders: [...new Set([...providers.filter((name) => known.includes(name)), 'cpu'])],
      extra: WITHOUT_SPINNING,
    };
    const session = await (typeof model === 'string'
      ? InferenceSession.create(model, options)
      : InferenceSession.create(model, options));
    sessions.set(id, session);
  },

  async run(
    id: string,
    inputs: Record<string, OnnxInput>,
    first: Record<string, number>,
  ): Promise<Record<string, OnnxOutput>> {
    const session = sessions.get(id);
    if (!session) throw new Error(NOT_LOADED);
    const tensors = Object.entries(inputs).map(([name, input]) => [name, tensorOf(input)]);
    const results = await session.run(Object.fromEntries(tensors));
    return Object.fromEntries(Object.entries(results).map(([name, result]) => [name, valuesOf(result, first[name])]));
  },

  async release(id: string): Promise<void> {
    const session = sessions.get(id);
    sessions.delete(id);
    await session?.release();
  },
};

export type OnnxThread = typeof operations;

serveThread(operations, () => Promise.all([...sessions.keys()].map(operations.release)));

function tensorOf(input: OnnxInput): Tensor {
  switch (input.type) {
    case 'int64':
      return new Tensor('int64', BigInt64Array.from(input.data, BigInt), input.dims);
    case 'float32':
      return new Tensor('float32', Float32Array.from(input.data), input.dims);
    case 'string':
      return new Tensor('string', [...input.data], input.dims);
  }
}

function valuesOf({ dims, data }: Tensor, first?: number): OnnxOutput {
  const values = first === undefined ? data : data.slice(0, first);
  if (values instanceof Float32Array) return { dims: [...dims], data: values };
  if (Array.isArray(values)) return { dims: [...dims], data: values as string[] };
  return { dims: [...dims], data: Array.from(values as ArrayLike<number | bigint>, Number) };
}
