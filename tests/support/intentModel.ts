import { INTENT, type Intent } from '../../app/services/agents/intents/INTENT.ts';
import { sentencePieces } from './sentencePieces.ts';
import { wordModel } from './wordModel.ts';

/**
 * The files of "Agents" in small: the same inputs, outputs and kind of tokenizer as the real ones, but it knows only
 * these words, each by the intent that it speaks for.
 */
export function intentModel(words: Record<string, Intent>): Record<string, Uint8Array> {
  const pieces = ['<unk>', '<s>', '</s>', ...Object.keys(words).map((word) => `▁${word}`)];
  // The ids of the model are higher by one.
  const evidence = new Float32Array((pieces.length + 1) * INTENT.length);
  for (const [word, intent] of Object.entries(words)) {
    evidence[(pieces.indexOf(`▁${word}`) + 1) * INTENT.length + INTENT.indexOf(intent)] = 8;
  }
  return {
    'model_quantized.onnx': wordModel(evidence, INTENT.length),
    'sentencepiece.bpe.model': sentencePieces(pieces),
  };
}
