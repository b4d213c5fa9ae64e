/*
 * Writes a tiny pair of ONNX graphs, a tokenizer and generation settings through `phone.files`, so
 * a device must be connected before the call. The encoder hands on the token ids as its hidden
 * states. The decoder counts the tokens it has been given and scores the source id at that place
 * highest, so generating step by step copies the text. The decoder's scores and the tokenizer
 * share one vocabulary, which keeps their ids aligned.
 */
import { LTM_SUMMARISER_PATH } from '../../app/config/folders.ts';
import { BOOL, FLOAT, INT64, node, onnxFile, type Piece, tensor, value } from '../../phone/device/onnx/onnxFile.ts';
import { phone } from '../../phone/ports/phone.ts';
import { byteLevelTokenizer, byteLevelWords } from './byteLevelTokenizer.ts';

const { vocabulary, merges } = byteLevelWords([]);
const WORDS = vocabulary.length;
/**
 * The order counts, because `decoder()` takes these names out by position.
 */
const PAST = ['decoder.key', 'decoder.value', 'encoder.key', 'encoder.value'].map(
  (part) => `past_key_values.0.${part}`,
);

/**
 * Installs the summariser of the long-term memory in small: the same files, inputs and outputs as the real one, but its
 * summary is the beginning of the text.
 */
export async function installSummariser(length = 40): Promise<void> {
  await phone.files.makeFolder(LTM_SUMMARISER_PATH);
  const write = (name: string, content: Uint8Array) =>
    phone.files.writeBytes(`${LTM_SUMMARISER_PATH}/${name}`, content);
  await write('encoder_model_quantized.onnx', encoder());
  await write('decoder_model_merged_quantized.onnx', decoder());
  await write('tokenizer.json', Buffer.from(JSON.stringify(byteLevelTokenizer(vocabulary, merges))));
  // The default length of 40 gives a `max_length` of 43. An n-gram size of 0 lifts the ban on
  // repetition, which would keep the decoder from copying a text that repeats itself.
  const settings = { num_beams: 2, min_length: 0, max_length: length + 3, no_repeat_ngram_size: 0 };
  await write('generation_config.json', Buffer.from(JSON.stringify(settings)));
}

/** The encoder returns the token ids of the source. */
function encoder(): Uint8Array {
  // `last` is axis 2: the ids [[5, 9]] become [[[5], [9]]]. No node reads `attention_mask`.
  return onnxFile({
    inputs: [value('input_ids', INT64, [1, 'n']), value('attention_mask', INT64, [1, 'n'])],
    outputs: [value('last_hidden_state', FLOAT, [1, 'n', 1])],
    constants: [tensor('last', INT64, [1], [2])],
    nodes: [
      node('Cast', ['input_ids'], ['numbers'], { to: { int: FLOAT } }),
      node('Unsqueeze', ['numbers', 'last'], ['last_hidden_state']),
    ],
  });
}

/**
 * The next token is the source's at this place. The source is given at the first step alone, and then comes out of the
 * cache; so do the beam's own tokens, each of which becomes a little likelier.
 */
function decoder(): Uint8Array {
  const present = (name: string) => name.replace('past_key_values', 'present');
  const shape = (name: string) => ['beams', 1, name.includes('encoder') ? 'n' : 'length', 1];
  const [ownPast = '', , sourcePast = '', sourceValue = ''] = PAST;
  // The first run returns the source as `present`. A cached run returns an empty tensor there, so
  // the caller must keep the first run's encoder cache and feed it again.
  const way = (isCached: boolean): Piece[] => [
    isCached
      ? node('Identity', [sourcePast], ['source'])
      : node('Unsqueeze', ['encoder_hidden_states', 'one'], ['source']),
    isCached
      ? node('Constant', [], [present(sourcePast)], { value: { tensor: tensor('', FLOAT, [0, 1, 1, 1], []) } })
      : node('Identity', ['source'], [present(sourcePast)]),
  ];
  const outputs = ['source', present(sourcePast)].map((name) => value(name, FLOAT, shape(sourcePast)));
  // The branches of an ONNX If take no inputs and read the outer names directly. Both must return
  // the same outputs in the same order.
  const branch = (isCached: boolean) => ({ graph: { nodes: way(isCached), inputs: [], outputs } });
  // With one token in the past and three in the source, `length` is 2 and `place` is min(2, 3) - 1
  // = 1, the second source token. Beyond the end, `Min` stays at the last one. The copied id gets
  // 20 and each own token 0.1, so 43 tokens add at most 4.3 and can't overtake it. Nodes must stay
  // sorted, with inputs made before they are read.
  return onnxFile({
    inputs: [
      value('encoder_attention_mask', INT64, ['beams', 'n']),
      value('input_ids', INT64, ['beams', 1]),
      value('encoder_hidden_states', FLOAT, ['beams', 'n', 1]),
      ...PAST.map((name) => value(name, FLOAT, shape(name))),
      value('use_cache_branch', BOOL, [1]),
    ],
    outputs: [
      value('logits', FLOAT, ['beams', 1, WORDS]),
      ...PAST.map((name) => value(present(name), FLOAT, shape(name))),
    ],
    constants: [
      tensor('one', INT64, [1], [1]),
      tensor('each beam', INT64, [2], [0, -1]),
      tensor('column', INT64, [4], [-1, 1, 1, 1]),
      tensor('words', FLOAT, [1], [WORDS]),
      tensor('next', FLOAT, [2], [0, 20]),
      tensor('seen', FLOAT, [2], [0, 0.1]),
    ],
    nodes: [
      node('If', ['use_cache_branch'], ['source', present(sourcePast)], {
        then_branch: branch(true),
        else_branch: branch(false),
      }),
      node('Identity', [present(sourcePast)], [present(sourceValue)]),
      node('Cast', ['input_ids'], ['newest'], { to: { int: FLOAT } }),
      node('Reshape', ['newest', 'column'], ['newest column']),
      node('Concat', [ownPast, 'newest column'], [present(ownPast)], { axis: { int: 2 } }),
      node('Identity', [present(ownPast)], [present(PAST[1] ?? '')]),
      node('Shape', [present(ownPast)], ['length'], { start: { int: 2 }, end: { int: 3 } }),
      node('Shape', ['source'], ['source length'], { start: { int: 2 }, end: { int: 3 } }),
      node('Min', ['length', 'source length'], ['place after']),
      node('Sub', ['place after', 'one'], ['place']),
      node('Gather', ['source', 'place'], ['found'], { axis: { int: 2 } }),
      node('Reshape', ['found', 'each beam'], ['next token']),
      node('OneHot', ['next token', 'words', 'next'], ['copied']),
      node('Reshape', [present(ownPast), 'each beam'], ['own tokens']),
      node('OneHot', ['own tokens', 'words', 'seen'], ['remembered']),
      node('ReduceSum', ['remembered', 'one'], ['counted']),
      node('Add', ['copied', 'counted'], ['logits']),
    ],
  });
}
