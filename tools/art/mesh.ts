/** The assistant's sign as a net of light, which floats behind its chat. */
import { BLUE } from './emblem.ts';
import { flat, glow, mirror, move, oval, picture, stroke } from './svg.ts';

type Point = [x: number, y: number];

const TIP: Point = [-279, -174];
const FOOT: Point = [0, 304];
/** The two edges of a leaf, each by the points that bend it. */
const OUTER: [Point, Point] = [
  [-304, 68],
  [-192, 242],
];
const INNER: [Point, Point] = [
  [-62, -105],
  [40, 130],
];

const THREADS = 9;
const RUNGS = 15;

const between = (a: Point, b: Point, part: number): Point => [a[0] + (b[0] - a[0]) * part, a[1] + (b[1] - a[1]) * part];

/** A point of the leaf: across from edge to edge, along from tip to foot. */
function onLeaf(across: number, along: number): Point {
  const first = between(OUTER[0], INNER[0], across);
  const second = between(OUTER[1], INNER[1], across);
  const [a, b, c] = [between(TIP, first, along), between(first, second, along), between(second, FOOT, along)];
  return between(between(a, b, along), between(b, c, along), along);
}

const path = (points: Point[]) => `M${points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L')}`;
const steps = (count: number) => Array.from({ length: count + 1 }, (_, i) => i / count);

function leaf(): string {
  const threads = steps(THREADS).map((across) => {
    const edge = across === 0 || across === 1;
    const points = steps(40).map((along) => onLeaf(across, along));
    return stroke(path(points), edge ? '#b5dcff' : BLUE, edge ? 2.8 : 1.5, edge ? 0.75 : 0.5);
  });
  const rungs = steps(RUNGS).map((along) =>
    stroke(path(steps(8).map((across) => onLeaf(across, along))), BLUE, 1.4, 0.4),
  );
  const knots = steps(RUNGS).flatMap((along, row) =>
    steps(THREADS)
      .filter((_, column) => (row * 7 + column * 3) % 4 === 0)
      .map((across) => flat(oval(...onLeaf(across, along), 3), '#d8ecff', 0.8)),
  );
  return [...threads, ...rungs, ...knots].join('');
}

function globe(): string {
  const r = 130;
  const rings = [0.98, 0.8, 0.5, 0.17].flatMap((part) => [oval(0, 0, r * part, r), oval(0, 0, r, r * part)]);
  return rings.map((ring) => stroke(ring, '#ffe6bf', 1.5, 0.5)).join('') + stroke(oval(0, 0, r), '#fff4de', 3, 0.85);
}

export const mesh = () =>
  picture(
    786,
    700,
    glow(393, 330, 330, BLUE, 0.22) +
      `<g opacity=".7">${move(393, 335, mirror(leaf()) + leaf() + move(0, -124, globe()))}</g>`,
  );
