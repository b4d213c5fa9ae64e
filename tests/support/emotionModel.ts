import { FLOAT, INT64, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';
import { byteLevelTokenizer, byteLevelWords } from './byteLevelTokenizer.ts';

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
  return { 'model_quantized.onnx': model, 'tokenizer.json': JSON.stringify(byteLevelTokenizer(vocabulary, merges)) };
}
