import { byteLevelTokenizer, byteLevelWords } from './byteLevelTokenizer.ts';
import { wordModel } from './wordModel.ts';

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
  return {
    'model_quantized.onnx': wordModel(evidence, EMOTIONS),
    'tokenizer.json': JSON.stringify(byteLevelTokenizer(vocabulary, merges)),
  };
}
