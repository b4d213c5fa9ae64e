import { InferenceSession, Tensor } from 'onnxruntime-node';
import { WITHOUT_SPINNING } from '../../shared/background.ts';
import { emptyCache, integers, type Network, releaseAll, rowsOf, type Tensors } from './Network.ts';

const PAST = 'past_key_values';

/**
 * Opens a network in two ONNX files. The decoder contains one graph for the first step and one for the later steps. Its
 * cache has two parts: one for the source, and one for the generated text.
 */
export async function openExportedNetwork(
  encoderFile: string,
  decoderFile: string,
  positions: number,
): Promise<Network> {
  const encoder = await InferenceSession.create(encoderFile, { extra: WITHOUT_SPINNING });
  const decoder = await InferenceSession.create(decoderFile, { extra: WITHOUT_SPINNING });
  const pasts = decoder.inputMetadata.filter(({ name }) => name.startsWith(`${PAST}.`));
  const beginning = Object.fromEntries(
    pasts.map((past) => {
      const { shape } = past as InferenceSession.TensorValueMetadata;
      return [past.name, emptyCache(Number(shape[1]), Number(shape[3]))];
    }),
  );
  return {
    positions,
    release: () => releaseAll([encoder, decoder]),
    async read(source) {
      const dims = [1, source.length];
      const mask = integers(Array(source.length).fill(1), dims);
      const { last_hidden_state: states } = await encoder.run({
        input_ids: integers(source, dims),
        attention_mask: mask,
      });
      let isFirst = true;
      let own: Tensors = beginning;
      let ofSource: Tensors = { encoder_hidden_states: states as Tensor, encoder_attention_mask: mask };
      const keep = (result: Tensors) => {
        const kept: Tensors = {};
        for (const { name } of pasts) {
          const present = result[name.replace(PAST, 'present')] as Tensor;
          if (!name.includes('.encoder.')) kept[name] = present;
          // Only the first step returns these parts.
          else if (isFirst) ofSource[name] = present;
        }
        own = kept;
        isFirst = false;
      };
      return {
        async step(newest, from) {
          const beams = newest.length;
          // This part is the same for all beams, so only the number of rows can change.
          ofSource = mapped(ofSource, (part) => (part.dims[0] === beams ? part : picked(part, Array(beams).fill(0))));
          const result = await decoder.run({
            input_ids: integers(newest, [beams, 1]),
            use_cache_branch: new Tensor('bool', [!isFirst], [1]),
            ...ofSource,
            ...mapped(own, (part) => picked(part, from)),
          });
          keep(result as Tensors);
          return rowsOf(result.logits as Tensor, beams).map(logarithms);
        },
      };
    },
  };
}

const mapped = (tensors: Tensors, change: (tensor: Tensor) => Tensor): Tensors =>
  Object.fromEntries(Object.entries(tensors).map(([name, tensor]) => [name, change(tensor)]));

/** Selects rows of a tensor. */
function picked(tensor: Tensor, from: readonly number[]): Tensor {
  const [rows = 1, ...rest] = tensor.dims;
  if (rows === from.length && from.every((row, place) => row === place)) return tensor;
  const data = tensor.data as Float32Array;
  const size = data.length / rows;
  const result = new (data.constructor as Float32ArrayConstructor)(size * from.length);
  from.forEach((row, place) => {
    result.set(data.subarray(row * size, (row + 1) * size), place * size);
  });
  return new Tensor(tensor.type as 'float32', result, [from.length, ...rest]);
}

/** Converts the network's output to log probabilities. */
function logarithms(marks: Float32Array): Float32Array {
  const highest = marks.reduce((most, mark) => Math.max(most, mark), Number.NEGATIVE_INFINITY);
  const sum = marks.reduce((total, mark) => total + Math.exp(mark - highest), 0);
  const whole = highest + Math.log(sum);
  return marks.map((mark) => mark - whole);
}
