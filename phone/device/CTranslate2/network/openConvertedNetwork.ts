/*
 * Turns the weights of a "model.bin" into two ONNX graphs and runs them with ONNX Runtime. The
 * encoder runs once per source text and returns keys and values for the decoder's layers. The
 * decoder runs once per step, and its "next" outputs are renamed to become the "past" inputs of
 * the following step. Tensors are passed by name, so the names in both graphs and in `read` must
 * match exactly. All texts share the two sessions, while the cache and the position belong to one
 * `read`.
 */
import { join } from 'node:path';
import { InferenceSession, type Tensor } from 'onnxruntime-node';
import { FLOAT, INT64 } from '../../onnx/onnxFile.ts';
import { WITHOUT_SPINNING } from '../../shared/background.ts';
import { GraphWriter } from './GraphWriter.ts';
import { emptyCache, integers, type Network, releaseAll, rowsOf, type Tensors } from './Network.ts';
import { readWeights, type Weights } from './readWeights.ts';

/** Opens the network in a folder's "model.bin". */
export async function openConvertedNetwork(folder: string): Promise<Network> {
  const weights = await readWeights(join(folder, 'model.bin'));
  const encoder = await InferenceSession.create(encoderOf(weights).file(), { extra: WITHOUT_SPINNING });
  // Kept after the graph is built, because its layers and heads determine the names and shapes of
  // the empty cache.
  const half = decoderOf(weights);
  const decoder = await InferenceSession.create(half.file(), { extra: WITHOUT_SPINNING });
  const caches = Array.from({ length: half.layers }, (_, layer) => [`past keys ${layer}`, `past values ${layer}`]);
  // One row of length 0 is enough for several beams: if `from` is all zeros in the first step, the
  // decoder's Gather repeats row 0 for each beam. Steps replace this object instead of changing
  // it, so each text can start from it.
  const beginning = Object.fromEntries(caches.flat().map((name) => [name, emptyCache(half.heads, half.headSize)]));
  return {
    positions: Math.min(...['encoder', 'decoder'].map((side) => positionsOf(half, side))),
    release: () => releaseAll([encoder, decoder]),
    async read(source) {
      const places = source.map((_, place) => place);
      const ofSource = await encoder.run({ tokens: integers(source), positions: integers(places) });
      let length = 0;
      let own: Tensors = beginning;
      return {
        // Steps of a text must run one after another, because `own` gets the new cache only when
        // the run has ended. The first step has position 0, and all beams of a step share one
        // position.
        async step(newest, from) {
          const { probabilities, ...next } = await decoder.run({
            tokens: integers(newest),
            position: integers([length++]),
            from: integers(from),
            ...ofSource,
            ...own,
          });
          // The output "next keys 0" becomes the input "past keys 0".
          own = Object.fromEntries(
            Object.entries(next).map(([name, cache]) => [name.replace('next', 'past'), cache as Tensor]),
          );
          return rowsOf(probabilities as Tensor, newest.length);
        },
      };
    },
  };
}

const positionsOf = (half: GraphWriter, side: string) =>
  half.weight(`${side}/position_encodings/encodings`).shape[0] as number;

/**
 * The encoder. Also computes the keys and values of the source for all layers of the decoder, because these never
 * change.
 */
function encoderOf(weights: Weights): GraphWriter {
  const half = new GraphWriter(weights, 'encoder');
  let rows = half.embed(half.input('tokens', INT64, ['n']), half.input('positions', INT64, ['n']));
  for (let layer = 0; layer < half.layers; layer++) {
    const name = `encoder/layer_${layer}`;
    const self = `${name}/self_attention`;
    rows = half.part(rows, self, (x) => {
      // One matrix computes all three, so its output is three times as wide as a row.
      const [query, keys, values] = half.split(half.dense(x, `${self}/linear_0`), 3) as [string, string, string];
      const seen = half.attend(half.byHead(query), half.byHead(keys, [1, 2, 0]), half.byHead(values));
      return half.dense(half.joined(seen), `${self}/linear_1`);
    });
    rows = half.feedForward(rows, `${name}/ffn`);
  }
  rows = half.norm(rows, 'encoder/layer_norm');
  // Looks for the decoder's weights instead of using `layers`, which counts the encoder's layers
  // here. The two halves can differ in depth.
  for (let layer = 0; half.has(`decoder/layer_${layer}/attention/linear_1/weight`); layer++) {
    const both = half.dense(rows, `decoder/layer_${layer}/attention/linear_1`);
    const [keys, values] = half.split(both, 2) as [string, string];
    // The decoder declares inputs with the same names and with its own number of heads, so both
    // halves must have equally many.
    half.output(`source keys ${layer}`, half.byHead(keys, [1, 2, 0]), [half.heads, half.headSize, 'n']);
    half.output(`source values ${layer}`, half.byHead(values), [half.heads, 'n', half.headSize]);
  }
  return half;
}

/** The decoder, which processes one token per beam. First reorders its cache like the beams. */
function decoderOf(weights: Weights): GraphWriter {
  const half = new GraphWriter(weights, 'decoder');
  const { heads, size, headSize } = half;
  const tokens = half.input('tokens', INT64, ['beams']);
  const position = half.input('position', INT64, [1]);
  const from = half.input('from', INT64, ['beams']);
  // Appends the newest token to a cache, after putting the rows in the order of the beams. With
  // `from` [1, 1, 0], the new beams 0 and 1 both continue the old beam 1. The dimensions "before"
  // and "beams" have separate names because the number of beams can change between steps.
  const grown = (name: string, fresh: string) => {
    const past = half.input(`past ${name}`, FLOAT, ['before', heads, 'past', headSize]);
    const inOrder = half.do('Gather', [past, from], { axis: { int: 0 } });
    const all = half.do('Concat', [inOrder, half.shape(fresh, [-1, heads, 1, headSize])], { axis: { int: 2 } });
    half.output(`next ${name}`, all, ['beams', heads, 'length', headSize]);
    return all;
  };
  let rows = half.embed(tokens, position);
  for (let layer = 0; layer < half.layers; layer++) {
    const name = `decoder/layer_${layer}`;
    const self = `${name}/self_attention`;
    const cross = `${name}/attention`;
    rows = half.part(rows, self, (x) => {
      const [query, key, fresh] = half.split(half.dense(x, `${self}/linear_0`), 3) as [string, string, string];
      const keys = half.turn(grown(`keys ${layer}`, key), [0, 1, 3, 2]);
      const values = grown(`values ${layer}`, fresh);
      // No mask is needed, since the cache holds nothing later than the newest token. With one
      // query per beam the result is [beams, heads, 1, head size], which can be reshaped to rows
      // without a transposition.
      const seen = half.attend(half.shape(query, [-1, heads, 1, headSize]), keys, values);
      return half.dense(half.shape(seen, [-1, size]), `${self}/linear_1`);
    });
    rows = half.part(rows, cross, (x) => {
      const keys = half.input(`source keys ${layer}`, FLOAT, [heads, headSize, 'n']);
      const values = half.input(`source values ${layer}`, FLOAT, [heads, 'n', headSize]);
      // Beams take the place here that tokens have in the encoder, so the queries are [heads,
      // beams, head size]. All beams can thereby use a single copy of the source's keys and
      // values.
      const seen = half.attend(half.byHead(half.dense(x, `${cross}/linear_0`)), keys, values);
      return half.dense(half.joined(seen), `${cross}/linear_2`);
    });
    rows = half.feedForward(rows, `${name}/ffn`);
  }
  const marks = half.dense(half.norm(rows, 'decoder/layer_norm'), 'decoder/projection');
  // The height of the projection is its number of outputs, one for each token of the vocabulary.
  const words = half.weight('decoder/projection/weight').shape[0] as number;
  half.output('probabilities', half.do('LogSoftmax', [marks], { axis: { int: -1 } }), ['beams', words]);
  return half;
}
