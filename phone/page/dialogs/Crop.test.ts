import { expect, test } from 'vitest';
import { cutOf } from './Crop.tsx';

test.each([
  ['the middle of a wide picture', { x: 0.5, y: 0.5 }, 1, { x: 150, y: 0, width: 500, height: 500 }],
  ['never beyond the edge', { x: 2, y: -1 }, 1, { x: 300, y: 0, width: 500, height: 500 }],
  ['a quarter when zoomed', { x: 0.5, y: 0.5 }, 2, { x: 275, y: 125, width: 250, height: 250 }],
])('%s', (_name, middle, zoom, cut) => {
  expect(cutOf({ width: 800, height: 500 }, middle, zoom)).toEqual(cut);
});
