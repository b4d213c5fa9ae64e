export interface Grid {
  columns: number;
  cellWidth: number;
  rowHeight: number;
  count: number;
}

/** Target of a drag: another item, or the gap before the item with the index `gap`. */
export type Aim = { onto: number } | { gap: number; column: number; row: number };

/** Maximum distance from the centre of an item to be dropped onto it, in cells. */
const NEAR = 0.35;

export function aimOf(index: number, dx: number, dy: number, { columns, cellWidth, rowHeight, count }: Grid): Aim {
  const x = (index % columns) + dx / cellWidth;
  const y = Math.floor(index / columns) + dy / rowHeight;
  const row = Math.min(Math.max(Math.round(y), 0), Math.floor((count - 1) / columns));
  const nearest = row * columns + Math.min(Math.max(Math.round(x), 0), columns - 1);
  const isNear = Math.abs(x - Math.round(x)) < NEAR && Math.abs(y - row) < NEAR;
  if (isNear && nearest !== index && nearest < count) return { onto: nearest };
  const column = Math.min(Math.max(Math.round(x + 0.5), 0), columns);
  const gap = Math.min(row * columns + column, count);
  return { gap, column: gap - row * columns, row };
}

/** Like `aimOf`, for grids whose items make room: the gap that moves the item to the cell below it. */
export function placeOf(index: number, dx: number, dy: number, { columns, cellWidth, rowHeight, count }: Grid): Aim {
  const column = Math.min(Math.max(Math.round((index % columns) + dx / cellWidth), 0), columns - 1);
  const row = Math.max(Math.round(Math.floor(index / columns) + dy / rowHeight), 0);
  const to = Math.min(row * columns + column, count - 1);
  return { gap: to > index ? to + 1 : to, column: to % columns, row: Math.floor(to / columns) };
}

/** Moves the item at `index` into the gap before `gap`. */
export function movedTo<T>(items: readonly T[], index: number, gap: number): T[] {
  const [item] = items.slice(index, index + 1) as [T];
  return items.filter((_, i) => i !== index).toSpliced(gap > index ? gap - 1 : gap, 0, item);
}
