import { COLOURS, PICTURE_PARTS } from './corpus.ts';
import { writeGguf } from './gguf.ts';
import { at } from './matrices.ts';
import type { Tokenizer } from './tokenizer.ts';

const PART_SIZE = 16;
/** Numbers for each part of a picture: red, green, blue and an unused one. */
const CHANNELS = 4;
/** How clearly the nearest colour wins. */
const SHARPNESS = 16;

/**
 * Writes the vision part of the model ("mmproj"). It isn't trained: it computes the average colour of each part of a
 * picture and returns the embedding of the nearest colour's word.
 */
export function saveProjector(path: string, tokenizer: Tokenizer, embedding: Float64Array, width: number): void {
  const colours = Object.entries(COLOURS);
  const average = new Float64Array(PART_SIZE * PART_SIZE * 3 * CHANNELS);
  for (let channel = 0; channel < 3; channel++) {
    const start = (channel * 3 + channel) * PART_SIZE * PART_SIZE;
    average.fill(1 / (PART_SIZE * PART_SIZE), start, start + PART_SIZE * PART_SIZE);
  }
  // Channels range from -1 to 1. A pure colour scores 3 for itself, and 1 at most for all others.
  const match = colours.flatMap(([, rgb]) => [...rgb.map((on) => SHARPNESS * (on ? 1 : -1)), 0]);
  const words = colours.map(([colour]) => {
    const [token = 0] = tokenizer.encode(` ${colour}`);
    return embedding.subarray(token * width, (token + 1) * width);
  });
  const toWords = Array.from({ length: width }, (_, i) => words.map((word) => at(word, i) / (2 * SHARPNESS))).flat();
  const nothing = (length: number) => new Float64Array(length);

  writeGguf(
    path,
    {
      'general.architecture': { type: 'string', value: 'clip' },
      'general.name': { type: 'string', value: 'Colour sight of the tiny chat model' },
      'clip.has_vision_encoder': { type: 'bool', value: true },
      'clip.projector_type': { type: 'string', value: 'mlp' },
      'clip.use_gelu': { type: 'bool', value: true },
      'clip.vision.image_size': { type: 'uint32', value: PART_SIZE * Math.sqrt(PICTURE_PARTS) },
      'clip.vision.patch_size': { type: 'uint32', value: PART_SIZE },
      'clip.vision.embedding_length': { type: 'uint32', value: CHANNELS },
      'clip.vision.feed_forward_length': { type: 'uint32', value: CHANNELS },
      'clip.vision.projection_dim': { type: 'uint32', value: width },
      'clip.vision.block_count': { type: 'uint32', value: 1 },
      'clip.vision.attention.head_count': { type: 'uint32', value: 1 },
      'clip.vision.attention.layer_norm_epsilon': { type: 'float32', value: 1e-5 },
      'clip.vision.image_mean': { type: 'float32s', value: [0.5, 0.5, 0.5] },
      'clip.vision.image_std': { type: 'float32s', value: [0.5, 0.5, 0.5] },
    },
    [
      { name: 'v.patch_embd.weight', sizes: [PART_SIZE, PART_SIZE, 3, CHANNELS], values: average },
      { name: 'v.position_embd.weight', sizes: [CHANNELS, PICTURE_PARTS], values: nothing(CHANNELS * PICTURE_PARTS) },
      // The engine skips the last layer, so the file needs one layer, which does nothing.
      { name: 'v.blk.0.attn_out.weight', sizes: [CHANNELS, CHANNELS], values: nothing(CHANNELS ** 2) },
      { name: 'v.blk.0.ffn_up.weight', sizes: [CHANNELS, CHANNELS], values: nothing(CHANNELS ** 2) },
      { name: 'v.blk.0.ffn_down.weight', sizes: [CHANNELS, CHANNELS], values: nothing(CHANNELS ** 2) },
      { name: 'mm.0.weight', sizes: [CHANNELS, colours.length], values: match },
      { name: 'mm.0.bias', sizes: [colours.length], values: colours.map(() => -SHARPNESS) },
      { name: 'mm.2.weight', sizes: [colours.length, width], values: toWords },
      { name: 'mm.2.bias', sizes: [width], values: nothing(width) },
    ],
  );
}
