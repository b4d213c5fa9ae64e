/** The dimensions of a small "llama" transformer. */
export interface Shape {
  vocabulary: number;
  width: number;
  headWidth: number;
  layers: number;
  hidden: number;
  ropeBase: number;
}

export interface Tensor {
  name: string;
  rows: number;
  columns: number;
  offset: number;
}

/** The position of each tensor in the array of all weights, with its name in the GGUF file. */
export function layoutOf(shape: Shape): Tensor[] {
  const { vocabulary, width, hidden } = shape;
  const tensors: Tensor[] = [];
  let offset = 0;
  const add = (name: string, rows: number, columns: number) => {
    tensors.push({ name: `${name}.weight`, rows, columns, offset });
    offset += rows * columns;
  };
  add('token_embd', vocabulary, width);
  add('output_norm', 1, width);
  for (let layer = 0; layer < shape.layers; layer++) {
    add(`blk.${layer}.attn_norm`, 1, width);
    add(`blk.${layer}.attn_q`, width, width);
    add(`blk.${layer}.attn_k`, width, width);
    add(`blk.${layer}.attn_v`, width, width);
    add(`blk.${layer}.attn_output`, width, width);
    add(`blk.${layer}.ffn_norm`, 1, width);
    add(`blk.${layer}.ffn_gate`, hidden, width);
    add(`blk.${layer}.ffn_up`, hidden, width);
    add(`blk.${layer}.ffn_down`, width, hidden);
  }
  return tensors;
}

export function placeOf(name: string, shape: Shape): Tensor {
  const place = layoutOf(shape).find((tensor) => tensor.name === `${name}.weight`);
  if (!place) throw new Error(`There is no tensor "${name}"`);
  return place;
}

export function countWeights(shape: Shape): number {
  return layoutOf(shape).reduce((sum, { rows, columns }) => sum + rows * columns, 0);
}
