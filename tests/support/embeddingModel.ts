import { LTM_PATH } from '../../app/config/folders.ts';
import { FLOAT, INT64, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';
import { phone } from '../../phone/ports/phone.ts';

const VECTOR_LENGTH = 1024;
const MARKS = ['<s>', '<pad>', '</s>', '<unk>'];

/**
 * Installs the embedding model of the long-term memory in small: the same inputs, outputs and kind of tokenizer as the
 * real one. It knows only these words; those of one list mean the same. So "a dog" and "that puppy" are as close as can
 * be with [['dog', 'puppy']], and of two texts with one meaning each, the scores are 1 or 0.
 */
export async function installEmbeddingModel(meanings: string[][]): Promise<void> {
  const { 'bge_quantized.onnx': model, 'bge-m3-tokenizer.json': tokenizer } = embeddingModel(meanings);
  await phone.files.makeFolder(LTM_PATH);
  await phone.files.writeBytes(`${LTM_PATH}/bge_quantized.onnx`, model);
  await phone.files.writeText(`${LTM_PATH}/bge-m3-tokenizer.json`, tokenizer);
}

export function embeddingModel(meanings: string[][]): {
  'bge_quantized.onnx': Uint8Array;
  'bge-m3-tokenizer.json': string;
} {
  const words = meanings.flatMap((same, meaning) => same.map((word) => ({ word, meaning })));
  const table = new Float32Array((MARKS.length + words.length) * VECTOR_LENGTH);
  // A text without known words has its own direction, with a very small weight.
  table[VECTOR_LENGTH - 1] = 0.001;
  words.forEach(({ meaning }, index) => {
    table[(MARKS.length + index) * VECTOR_LENGTH + meaning] = 1;
  });
  const model = onnxFile({
    inputs: [value('input_ids', INT64, [1, 'n']), value('attention_mask', INT64, [1, 'n'])],
    outputs: [value('last_hidden_state', FLOAT, [1, 'n', VECTOR_LENGTH])],
    constants: [
      tensor('table', FLOAT, [MARKS.length + words.length, VECTOR_LENGTH], table),
      tensor('last', INT64, [1], [2]),
      tensor('middle', INT64, [1], [1]),
    ],
    nodes: [
      node('Gather', ['table', 'input_ids'], ['found']),
      node('Cast', ['attention_mask'], ['mask'], { to: { int: FLOAT } }),
      node('Unsqueeze', ['mask', 'last'], ['column']),
      node('Mul', ['found', 'column'], ['counted']),
      node('ReduceSum', ['counted', 'middle'], ['sum']),
      node('Shape', ['found'], ['size']),
      node('Expand', ['sum', 'size'], ['last_hidden_state']),
    ],
  });
  return { 'bge_quantized.onnx': model, 'bge-m3-tokenizer.json': JSON.stringify(tokenizer(words.map((w) => w.word))) };
}

function tokenizer(words: string[]) {
  const flags = { single_word: false, lstrip: false, rstrip: false, normalized: false, special: true };
  const spaces = { type: 'Metaspace', replacement: '▁', prepend_scheme: 'always', split: true };
  const mark = (id: string) => ({ SpecialToken: { id, type_id: 0 } });
  const special = (id: string) => ({ id, ids: [MARKS.indexOf(id)], tokens: [id] });
  return {
    version: '1.0',
    truncation: null,
    padding: null,
    added_tokens: MARKS.map((content, id) => ({ id, content, ...flags })),
    normalizer: null,
    pre_tokenizer: spaces,
    post_processor: {
      type: 'TemplateProcessing',
      single: [mark('<s>'), { Sequence: { id: 'A', type_id: 0 } }, mark('</s>')],
      pair: [],
      special_tokens: { '<s>': special('<s>'), '</s>': special('</s>') },
    },
    decoder: spaces,
    model: {
      type: 'Unigram',
      unk_id: MARKS.indexOf('<unk>'),
      vocab: [...MARKS.map((text) => [text, 0]), ...words.map((word) => [`▁${word}`, -1])],
      byte_fallback: false,
    },
  };
}
