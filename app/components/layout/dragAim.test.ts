import { expect, test } from 'vitest';
import { aimOf, movedTo } from './dragAim.ts';

const grid = { columns: 3, cellWidth: 100, rowHeight: 150, count: 8 };

test.each([
  ['onto its neighbour', 0, 95, 10, { onto: 1 }],
  ['between its neighbour and the next', 0, 150, 0, { gap: 2, column: 2, row: 0 }],
  ['to the start of the next row', 1, -160, 150, { gap: 3, column: 0, row: 1 }],
  ['beyond the last item', 0, 230, 320, { gap: 8, column: 2, row: 2 }],
  ['far outside', 4, -900, -900, { gap: 0, column: 0, row: 0 }],
])('dragged %s', (_, index, dx, dy, aim) => {
  expect(aimOf(index, dx, dy, grid)).toEqual(aim);
});

test.each([
  [0, 2, 'bacd'],
  [3, 0, 'dabc'],
  [1, 4, 'acdb'],
  [2, 2, 'abcd'],
  [2, 3, 'abcd'],
])('item %i into gap %i', (index, gap, order) => {
  expect(movedTo([...'abcd'], index, gap).join('')).toBe(order);
});
