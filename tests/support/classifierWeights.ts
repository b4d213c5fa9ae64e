const WIDTH = 64;
const INNER = 8;
const PLACES = 20;

type Numbers = (row: number, column: number) => number;
const ZERO: Numbers = () => 0;
const ONE: Numbers = () => 1;
const SAME: Numbers = (row, column) => Number(row === column);

/**
 * The weights of a text classifier as they are published, in small: token n speaks for label n. Each token is a
 * direction of its own, the one layer mixes them all into the first, and the last two find the strongest.
 */
export function classifierWeights(labels: number): Uint8Array {
  const tensors: [name: string, shape: number[], value: Numbers][] = [];
  const dense = (name: string, rows: number, columns: number, value: Numbers) =>
    tensors.push([`${name}.weight`, [rows, columns], value], [`${name}.bias`, [rows], ZERO]);
  const norm = (name: string) => tensors.push([`${name}.weight`, [WIDTH], ONE], [`${name}.bias`, [WIDTH], ZERO]);

  const embeddings = 'roberta.embeddings';
  tensors.push([`${embeddings}.word_embeddings.weight`, [labels, WIDTH], SAME]);
  tensors.push([`${embeddings}.position_embeddings.weight`, [PLACES, WIDTH], ZERO]);
  tensors.push([`${embeddings}.token_type_embeddings.weight`, [1, WIDTH], ZERO]);
  norm(`${embeddings}.LayerNorm`);
  const layer = 'roberta.encoder.layer.0';
  dense(`${layer}.attention.self.query`, WIDTH, WIDTH, ZERO);
  dense(`${layer}.attention.self.key`, WIDTH, WIDTH, ZERO);
  dense(`${layer}.attention.self.value`, WIDTH, WIDTH, SAME);
  // Stronger than the effect of the first token alone.
  dense(`${layer}.attention.output.dense`, WIDTH, WIDTH, (row, column) => 9 * SAME(row, column));
  norm(`${layer}.attention.output.LayerNorm`);
  dense(`${layer}.intermediate.dense`, INNER, WIDTH, ZERO);
  dense(`${layer}.output.dense`, WIDTH, INNER, ZERO);
  norm(`${layer}.output.LayerNorm`);
  dense('classifier.dense', WIDTH, WIDTH, (row, column) => 0.1 * SAME(row, column));
  dense('classifier.out_proj', labels, WIDTH, SAME);
  return safetensors(tensors);
}

function safetensors(tensors: [name: string, shape: number[], value: Numbers][]): Uint8Array {
  let end = 0;
  const entries = tensors.map(([name, shape]) => {
    const start = end;
    end += 4 * shape.reduce((product, size) => product * size, 1);
    return [name, { dtype: 'F32', shape, data_offsets: [start, end] }];
  });
  const header = Buffer.from(JSON.stringify({ __metadata__: { format: 'pt' }, ...Object.fromEntries(entries) }));
  const length = Buffer.alloc(8);
  length.writeBigUInt64LE(BigInt(header.length));
  const data = tensors.flatMap(([, [rows = 0, columns = 1], value]) =>
    Array.from({ length: rows * columns }, (_, place) => value(Math.floor(place / columns), place % columns)),
  );
  return Buffer.concat([length, header, new Uint8Array(Float32Array.from(data).buffer)]);
}
