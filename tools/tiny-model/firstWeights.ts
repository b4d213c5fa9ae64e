import { at, type Numbers } from './matrices.ts';
import { layoutOf, placeOf, type Shape } from './shape.ts';

const normal = (random: () => number) => Math.sqrt(-2 * Math.log(1 - random())) * Math.cos(2 * Math.PI * random());

export function initialise(weights: Numbers, shape: Shape, random: () => number): void {
  for (const { name, rows, columns, offset } of layoutOf(shape)) {
    const addsToStream = /attn_output|ffn_down/.test(name);
    const scale = name.startsWith('token_embd') ? 0.1 : columns ** -0.5 * (addsToStream ? 0.05 : 1);
    for (let i = 0; i < rows * columns; i++) {
      weights[offset + i] = name.includes('norm') ? 1 : scale * normal(random);
    }
  }
}

/**
 * Initialises two attention heads so that the model can repeat words, which it would learn only after very long
 * training. The first head finds the previous token. The second one finds an earlier occurrence of the current token,
 * and copies the token after it.
 */
export function startCopying(weights: Numbers, shape: Shape, random: () => number): void {
  const { vocabulary, width, headWidth, ropeBase } = shape;
  const matrix = (name: string) => {
    const { offset } = placeOf(name, shape);
    return (row: number, column: number, value: number) => {
      weights[offset + row * width + column] = value;
    };
  };
  const directions = rightAngles(headWidth, width, random);
  const [query0, key0, value0, output0] = matricesOf(0);
  const [query1, key1, value1, output1] = matricesOf(1);
  function matricesOf(layer: number) {
    const attention = (part: string) => matrix(`blk.${layer}.attn_${part}`);
    return [attention('q'), attention('k'), attention('v'), attention('output')] as const;
  }
  const half = headWidth / 2;
  const direction = (row: number, column: number) => at(directions[row] as Numbers, column);
  const before = direction;
  const written = (row: number, column: number) => direction(half + row, column);

  // All embeddings contain the same constant. Queries and keys use it to create angles that match at a distance of one.
  for (let token = 0; token < vocabulary; token++) weights[token * width] = 0.4;
  for (let row = 0; row < headWidth; row++) {
    for (let column = 0; column < width; column++) {
      query0(row, column, 0);
      key0(row, column, 0);
      // Half of the pairs rotate so slowly that they can compare distant tokens.
      query1(row, column, row < half ? 0 : 2 * before(row - half, column));
      key1(row, column, row < half ? 0 : 2 * written(row - half, column));
      value0(row, column, row < half ? 0 : before(row - half, column));
      output0(column, row, row < half ? 0 : 0.2 * written(row - half, column));
      value1(row, column, direction(row, column));
      output1(column, row, 0.4 * direction(row, column));
    }
  }
  for (let pair = 0; pair < 8; pair += 2) {
    const angle = ropeBase ** (-pair / headWidth);
    query0(pair, 0, 2.5);
    key0(pair, 0, 2.5 * Math.cos(angle));
    key0(pair + 1, 0, 2.5 * Math.sin(angle));
  }
  // Lowers the scores of all other distances below zero.
  query0(headWidth - 2, 0, 2.5);
  key0(headWidth - 2, 0, -2.5 * 3.7);
}

/** Random orthogonal directions, which are also orthogonal to the constant part of all embeddings. */
function rightAngles(count: number, width: number, random: () => number): Numbers[] {
  const directions: Numbers[] = [];
  while (directions.length < count) {
    const direction = Float64Array.from({ length: width }, (_, i) => (i === 0 ? 0 : normal(random)));
    for (const other of directions) {
      const overlap = other.reduce((sum, x, i) => sum + x * at(direction, i), 0);
      other.forEach((x, i) => {
        direction[i] = at(direction, i) - overlap * x;
      });
    }
    const length = Math.hypot(...direction);
    directions.push(direction.map((x) => x / length));
  }
  return directions;
}
