import type { MemoryGraph } from '../../../services/memory/browser/memoryGraph.ts';

/** Offset of a link with curvature 1. */
const CURVE_OFFSET = 20;

export type IndexedGraph = ReturnType<typeof indexGraph>;

/** Red, green and blue. */
type Light = readonly number[];

/** Converts a graph into lists of numbers. Curved links come last. Each name has its own colour. */
export function indexGraph({ nodes, links: given }: MemoryGraph, palette: readonly Light[]) {
  const places = new Map(nodes.map(({ id }, i) => [id, i]));
  const links = given
    .filter(({ source, target }) => places.has(source) && places.has(target))
    .sort((a, b) => Number(Boolean(a.curvature)) - Number(Boolean(b.curvature)));
  const ends = Uint32Array.from(
    links.flatMap(({ source, target }) => [places.get(source) ?? 0, places.get(target) ?? 0]),
  );
  const degrees = new Uint32Array(nodes.length);
  for (const end of ends) degrees[end] = (degrees[end] ?? 0) + 1;

  const lights = new Map<string, Light>();
  const tints = new Uint8Array(nodes.length * 4);
  for (const [i, { name }] of nodes.entries()) {
    const light = lights.get(name) ?? palette[lights.size % palette.length] ?? [];
    lights.set(name, light);
    tints.set(light, i * 4);
  }

  const drawn = new Float32Array(links.length * 4);
  for (const [i, { type, curvature = 0, rotation = 0 }] of links.entries())
    drawn.set([ends[i * 2] ?? 0, ends[i * 2 + 1] ?? 0, type === 'temporal' ? -1 : curvature, rotation], i * 4);

  return {
    names: nodes.map(({ name }) => name),
    groups: Uint16Array.from(nodes, ({ group }) => group),
    labels: links.map(({ label }) => label),
    last: nodes.reduce((last, { group }) => Math.max(last, group), 0),
    straight: links.filter(({ curvature }) => !curvature).length,
    ends,
    degrees,
    tints,
    /** From, to, offset (-1 for links between clusters) and rotation of each link. */
    drawn,
    /** The middle of a link, or the position of a node. */
    middle(all: Float32Array, from: number, to: number, link: number, into: Float32Array): void {
      for (let axis = 0; axis < 3; axis++)
        into[axis] = ((all[from * 4 + axis] as number) + (all[to * 4 + axis] as number)) / 2;
      const bow = link < 0 ? 0 : (drawn[link * 4 + 2] as number);
      if (bow <= 0) return;
      const way = [0, 1, 2].map((axis) => (all[to * 4 + axis] as number) - (all[from * 4 + axis] as number));
      const length = Math.hypot(...way) || 1;
      const [x = 0, y = 0, z = 0] = way.map((value) => value / length);
      // A horizontal vector across the link, rotated around it.
      const [ax, ay, az] = x * x + z * z < 0.001 ? [y, -x, 0] : [-z, 0, x];
      const scale = (bow * CURVE_OFFSET) / Math.hypot(ax, ay, az);
      const [cos, sin] = [Math.cos(drawn[link * 4 + 3] as number), Math.sin(drawn[link * 4 + 3] as number)];
      into[0] = (into[0] as number) + (ax * cos + (y * az - z * ay) * sin) * scale;
      into[1] = (into[1] as number) + (ay * cos + (z * ax - x * az) * sin) * scale;
      into[2] = (into[2] as number) + (az * cos + (x * ay - y * ax) * sin) * scale;
    },
  };
}
