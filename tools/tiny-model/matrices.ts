/** A matrix in row-major order, or a vector. */
export type Numbers = Float64Array;

/** Returns an element that is known to exist. */
export const at = (values: Numbers, index: number) => values[index] as number;

/** Multiplies a (rows × inner) with the transposed b (columns × inner). */
export function multiply(a: Numbers, b: Numbers, rows: number, columns: number, inner: number): Numbers {
  const out = new Float64Array(rows * columns);
  // Computes blocks of 4 × 4 results, so that the sums stay in registers. At the edge, the last row is computed again.
  for (let row = 0; row < rows; row += 4) {
    const r1 = Math.min(row + 1, rows - 1);
    const r2 = Math.min(row + 2, rows - 1);
    const r3 = Math.min(row + 3, rows - 1);
    const [a0, a1, a2, a3] = [row * inner, r1 * inner, r2 * inner, r3 * inner];
    for (let column = 0; column < columns; column += 4) {
      const c1 = Math.min(column + 1, columns - 1);
      const c2 = Math.min(column + 2, columns - 1);
      const c3 = Math.min(column + 3, columns - 1);
      const [b0, b1, b2, b3] = [column * inner, c1 * inner, c2 * inner, c3 * inner];
      let [s00, s01, s02, s03] = [0, 0, 0, 0];
      let [s10, s11, s12, s13] = [0, 0, 0, 0];
      let [s20, s21, s22, s23] = [0, 0, 0, 0];
      let [s30, s31, s32, s33] = [0, 0, 0, 0];
      for (let k = 0; k < inner; k++) {
        const x0 = at(a, a0 + k);
        const x1 = at(a, a1 + k);
        const x2 = at(a, a2 + k);
        const x3 = at(a, a3 + k);
        const y0 = at(b, b0 + k);
        const y1 = at(b, b1 + k);
        const y2 = at(b, b2 + k);
        const y3 = at(b, b3 + k);
        s00 += x0 * y0;
        s01 += x0 * y1;
        s02 += x0 * y2;
        s03 += x0 * y3;
        s10 += x1 * y0;
        s11 += x1 * y1;
        s12 += x1 * y2;
        s13 += x1 * y3;
        s20 += x2 * y0;
        s21 += x2 * y1;
        s22 += x2 * y2;
        s23 += x2 * y3;
        s30 += x3 * y0;
        s31 += x3 * y1;
        s32 += x3 * y2;
        s33 += x3 * y3;
      }
      const [o0, o1, o2, o3] = [row * columns, r1 * columns, r2 * columns, r3 * columns];
      out[o0 + column] = s00;
      out[o0 + c1] = s01;
      out[o0 + c2] = s02;
      out[o0 + c3] = s03;
      out[o1 + column] = s10;
      out[o1 + c1] = s11;
      out[o1 + c2] = s12;
      out[o1 + c3] = s13;
      out[o2 + column] = s20;
      out[o2 + c1] = s21;
      out[o2 + c2] = s22;
      out[o2 + c3] = s23;
      out[o3 + column] = s30;
      out[o3 + c1] = s31;
      out[o3 + c2] = s32;
      out[o3 + c3] = s33;
    }
  }
  return out;
}

export function transpose(matrix: Numbers, rows: number, columns: number): Numbers {
  const out = new Float64Array(matrix.length);
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) out[column * rows + row] = at(matrix, row * columns + column);
  }
  return out;
}

export function addTo(target: Numbers, values: Numbers): void {
  for (let i = 0; i < target.length; i++) target[i] = at(target, i) + at(values, i);
}
