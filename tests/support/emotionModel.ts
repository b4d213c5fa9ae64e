import { FLOAT, INT64, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';

/**
 * The files of "Sentiment Detection" in small: the same inputs, outputs and kind of tokenizer as the real ones, but it
 * knows only these words, each by one emotion's place among the 28.
 */
export function emotionModel(words: Record<string, number>): {
  'model_quantized.onnx': Uint8Array;
  'tokenizer.json': string;
} {
  const { vocabulary, merges } = byteLevelWords(Object.keys(words));
  const EMOTIONS = 28;
  const evidence = new Float32Array(vocabulary.length * EMOTIONS);
  for (const [word, emotion] of Object.entries(words))
    evidence[vocabulary.indexOf(`Ġ${word}`) * EMOTIONS + emotion] = 8;
  const model = onnxFile({
    inputs: [value('input_ids', INT64, [1, 'n']), value('attention_mask', INT64, [1, 'n'])],
    outputs: [value('logits', FLOAT, [1, EMOTIONS])],
    constants: [
      tensor('evidence', FLOAT, [vocabulary.length, EMOTIONS], evidence),
      tensor('last', INT64, [1], [2]),
      tensor('middle', INT64, [1], [1]),
    ],
    nodes: [
      node('Gather', ['evidence', 'input_ids'], ['found']),
      node('Cast', ['attention_mask'], ['mask'], { to: { int: FLOAT } }),
      node('Unsqueeze', ['mask', 'last'], ['column']),
      node('Mul', ['found', 'column'], ['counted']),
      node('ReduceSum', ['counted', 'middle'], ['logits'], { keepdims: { int: 0 } }),
    ],
  });
  return { 'model_quantized.onnx': model, 'tokenizer.json': JSON.stringify(tokenizer(vocabulary, merges)) };
}

const MARKS = ['<s>', '<pad>', '</s>', '<unk>'];

/** Single bytes, and each word with the blank before it, grown letter by letter. */
function byteLevelWords(words: string[]) {
  const vocabulary = [...MARKS, ...byteNames()];
  const merges: string[] = [];
  for (const word of words) {
    let start = 'Ġ';
    for (const letter of word) {
      const merge = `${start} ${letter}`;
      start += letter;
      if (merges.includes(merge)) continue;
      merges.push(merge);
      vocabulary.push(start);
    }
  }
  return { vocabulary, merges };
}

/** Bytes that print stand for themselves, all others for letters from 256 on. */
function byteNames(): string[] {
  const prints = (byte: number) => (byte > 32 && byte < 127) || (byte > 160 && byte !== 173);
  let next = 256;
  return Array.from({ length: 256 }, (_, byte) => String.fromCharCode(prints(byte) ? byte : next++));
}

function tokenizer(vocabulary: string[], merges: string[]) {
  const flags = { single_word: false, lstrip: false, rstrip: false, normalized: false, special: true };
  return {
    version: '1.0',
    truncation: null,
    padding: null,
    added_tokens: MARKS.map((content, id) => ({ id, content, ...flags })),
    normalizer: null,
    pre_tokenizer: { type: 'ByteLevel', add_prefix_space: false, trim_offsets: true, use_regex: true },
    post_processor: {
      type: 'RobertaProcessing',
      sep: ['</s>', 2],
      cls: ['<s>', 0],
      trim_offsets: true,
      add_prefix_space: false,
    },
    decoder: { type: 'ByteLevel', add_prefix_space: true, trim_offsets: true, use_regex: true },
    model: {
      type: 'BPE',
      dropout: null,
      unk_token: null,
      continuing_subword_prefix: '',
      end_of_word_suffix: '',
      fuse_unk: false,
      byte_fallback: false,
      vocab: Object.fromEntries(vocabulary.map((token, id) => [token, id])),
      merges,
    },
  };
}
