/*
 * Tests the layout and the camera with numbers only, without drawing anything. The octree is
 * compared with a direct sum, then whole layouts run until `step` returns false and their
 * distances are measured. The camera is checked through the canvas positions it calculates for
 * known points.
 */
import { expect, it } from 'vitest';
import { manyMemories } from '../../../../tests/support/manyMemories.ts';
import { constructVisNetworkData } from '../../../services/memory/browser/memoryGraph.ts';
import { Camera, lookFrom } from './camera.ts';
import { CLUSTER_DEPTH, Forces, MINIMUM_DISTANCE, Octree, REACH } from './forces.ts';
import { indexGraph } from './indexGraph.ts';

it('the tree pushes nearly as a plain sum over all pairs does', () => {
  // Scattered coordinates between -150 and 150 that are the same in each run.
  const places = Float32Array.from({ length: 900 }, (_, i) => ((Math.sin(i * 12.9898) * 43_758.5453) % 1) * 150);
  const tree = new Octree(places);
  tree.fill();
  // `off` adds up the errors and `all` the strengths of the single pushes. Comparing with the
  // strengths keeps the ratio meaningful where opposite pushes cancel out.
  let [off, all] = [0, 0];
  for (let a = 0; a < 300; a++) {
    const pushed = new Float32Array(900);
    tree.push(a, pushed, 120);
    const plain = [0, 0, 0];
    for (let b = 0; b < 300; b++) {
      const way = [0, 1, 2].map((axis) => (places[a * 3 + axis] ?? 0) - (places[b * 3 + axis] ?? 0));
      const distance = Math.hypot(...way);
      if (a === b || distance > REACH) continue;
      const push =
        (120 / distance ** 2) * (1 - (distance / REACH) ** 2) +
        (distance < MINIMUM_DISTANCE ? (MINIMUM_DISTANCE - distance) / distance / 2 : 0);
      all += push * distance;
      for (const axis of [0, 1, 2]) plain[axis] = (plain[axis] ?? 0) + (way[axis] ?? 0) * push;
    }
    off += Math.hypot(...plain.map((value, axis) => value - (pushed[a * 3 + axis] ?? 0)));
  }
  expect(off / all).toBeLessThan(0.03);
});

it('a large graph settles: spheres apart, clusters one behind the other, linked names near', () => {
  // The palette is empty because colours don't affect the layout.
  const graph = indexGraph(constructVisNetworkData(manyMemories('mara', 300)), []);
  const { groups, ends } = graph;
  expect(groups.length).toBeGreaterThan(1500);
  const forces = new Forces(graph);
  while (forces.step());
  const at = (node: number) => forces.places.subarray(node * 3, node * 3 + 3);
  const apart = (a: number, b: number) => Math.hypot(...[...at(a)].map((value, i) => value - (at(b)[i] ?? 0)));
  // The upper median: of four sorted values, the third. A few outliers don't fail the test.
  const middle = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];
  const nodes = [...groups.keys()];
  const offDepth = nodes.map((node) => Math.abs((at(node)[2] ?? 0) - (groups[node] ?? 0) * CLUSTER_DEPTH));
  expect(middle(offDepth)).toBeLessThan(20);
  // Infinity keeps a node from being its own nearest neighbour.
  const nearest = nodes.slice(0, 300).map((a) => Math.min(...nodes.map((b) => (a === b ? Infinity : apart(a, b)))));
  expect(Math.min(...nearest)).toBeGreaterThan(4);
  const lengths = [...graph.labels.keys()]
    .map((link) => [ends[link * 2] ?? 0, ends[link * 2 + 1] ?? 0] as const)
    .filter(([a, b]) => a !== b && groups[a] === groups[b])
    .map(([a, b]) => apart(a, b));
  expect(middle(lengths)).toBeLessThan(80);
});

it('names in the very same place, and links from a name to itself, break nothing', () => {
  const forces = new Forces({ groups: new Uint16Array(3), ends: Uint32Array.of(0, 0, 0, 1, 0, 1) });
  // Overwrites the initial positions in the array that the tree reads as well.
  forces.places.fill(0);
  while (forces.step());
  expect(forces.places.every(Number.isFinite)).toBe(true);
});

it('the camera looks where it should, follows a moving aim and turns the short way', () => {
  const camera = new Camera(false);
  // The centre is at x = 400 / 2 = 200 and y = 480 / 2 - 30 = 210, because `lift` moves it up. The
  // third value is the distance.
  Object.assign(camera, { width: 400, height: 480, lift: 30 });
  const seen = new Float32Array(4);
  const look = (x: number, y: number, z: number) => {
    camera.project(Float32Array.of(x, y, z, 0), seen);
    return [...seen.subarray(0, 3)].map(Math.round);
  };
  camera.jump(lookFrom({ x: 30, y: 40, z: 0 }, { x: 30, y: 40, z: -100 }));
  camera.step(0, 16);
  expect(look(30, 40, -100)).toEqual([200, 210, 100]);
  const [x = 0, y = 0] = look(40, 50, -100);
  expect([x > 200, y < 210]).toEqual([true, true]);

  const aim = { x: 0, y: 0, z: 0 };
  // From 3 to -3, the short way crosses half a turn and takes 0.28 radians instead of 6.
  camera.jump({ ...aim, yaw: 3, pitch: 0, distance: 100 });
  camera.fly(() => ({ ...aim, yaw: -3, pitch: 0, distance: 200 }), 0);
  camera.step(500, 16);
  // The camera hasn't passed its target.
  expect(look(0, 0, -50)[2]).toBeLessThan(camera.distance);
  // `fly` got a function that reads `aim` on each call, so the flight ends at the new position.
  aim.x = 70;
  camera.step(1000, 16);
  expect(look(70, 0, 0)).toEqual([200, 210, 200]);
});
