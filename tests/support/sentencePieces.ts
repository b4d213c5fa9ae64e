import { block, float, whole } from '../../phone/device/onnx/protobuf.ts';

/** Types of pieces, with the numbers of the file format. */
const KINDS: Record<string, number> = { '<unk>': 2, '<s>': 3, '</s>': 3 };

/** The tokenizer file of a translator, such as "source.spm". Longer pieces have priority. */
export function sentencePieces(pieces: string[]): Uint8Array {
  return Buffer.concat([
    ...pieces.flatMap((piece) =>
      block(1, [...block(1, piece), ...float(2, piece.length - 9), ...whole(3, KINDS[piece] ?? 1)]),
    ),
    ...block(2, [...whole(3, 1), ...whole(4, pieces.length)]),
    ...block(3, [...block(1, 'identity'), ...whole(3, 1), ...whole(4, 1), ...whole(5, 1)]),
  ]);
}
