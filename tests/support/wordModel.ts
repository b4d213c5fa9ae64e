import { FLOAT, INT64, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';

/** A tiny text classifier, which adds up the scores of the tokens. `evidence` has a row for each token. */
export function wordModel(evidence: Float32Array, classes: number): Uint8Array {
  return onnxFile({
    inputs: [value('input_ids', INT64, [1, 'n']), value('attention_mask', INT64, [1, 'n'])],
    outputs: [value('logits', FLOAT, [1, classes])],
    constants: [
      tensor('evidence', FLOAT, [evidence.length / classes, classes], evidence),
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
}
