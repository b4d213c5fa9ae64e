/** The graph as the layout needs it. */
export interface Shape {
  /** The time cluster of each node. */
  groups: Uint16Array;
  /** The two node indexes of each link. */
  ends: Uint32Array;
  /** A 2D layout. */
  flat?: boolean;
}

/**
 * `step` flips the sign, so `push` gets a positive charge, which moves bodies apart: 120 times the
 * heat.
 */
const CHARGE = -120;
/** Repulsion ends at this distance, so that large graphs stay together. */
export const REACH = 130;
/** Pull towards the axis through all clusters. */
const GATHER = 0.05;
/** The same for 2D layouts. */
const GATHER_FLAT = 0.5;
/**
 * Shorter links push their ends apart, longer ones pull them together.
 */
const LINK_LENGTH = 20;
/** Minimum distance between two spheres. */
export const MINIMUM_DISTANCE = 20;
/**
 * Distance in z between one cluster and the next.
 */
export const CLUSTER_DEPTH = 50;
const DEPTH_PULL = 0.25;
const FRICTION = 0.4;
const STEPS = 200;
/**
 * About 0.034. A step keeps 96.6% of the heat, and 0.966 ** 200 is about 0.001, the limit at which
 * `step` returns false.
 */
const COOLING = 1 - 0.001 ** (1 / STEPS);
/** More distant cells are treated as one body. */
const COARSENESS = 0.95;

/** Initial positions: on a spiral, or near an earlier node with the same name. */
export function firstPlaces({ groups, ends, flat }: Shape): Float32Array {
  const places = new Float32Array(groups.length * 3);
  const earlier = new Map<number, number>();
  // Only links between clusters count. The higher index points to the lower one, whose position is
  // already known when the loop below reaches the higher one. If a node has several such links,
  // the last one wins.
  for (let i = 0; i < ends.length; i += 2) {
    const [a = 0, b = 0] = [ends[i], ends[i + 1]];
    if (groups[a] !== groups[b]) earlier.set(Math.max(a, b), Math.min(a, b));
  }
  const counts = new Map<number, number>();
  for (const [node, group] of groups.entries()) {
    const before = earlier.get(node);
    const place = counts.get(group) ?? 0;
    counts.set(group, place + 1);
    // Places 0 and 1 of a cluster get the radii 8.5 and 14.7. The square root keeps the density
    // even, and the angle turns by about 137.5 degrees per place.
    const radius = 12 * Math.sqrt(place + 0.5);
    const angle = place * 2.39996;
    places[node * 3] = before === undefined ? radius * Math.cos(angle) : (places[before * 3] ?? 0) + Math.cos(node);
    places[node * 3 + 1] =
      before === undefined ? radius * Math.sin(angle) : (places[before * 3 + 1] ?? 0) + Math.sin(node);
    // Forces in a plane never change z.
    places[node * 3 + 2] = flat ? 0 : group * CLUSTER_DEPTH + ((node * 0.618) % 1) * 16 - 8;
  }
  return places;
}

/** An octree with one body per leaf. */
export class Octree {
  /**
   * Eight slots per cell: cell * 8, plus 1 for right, 2 for below and 4 for behind.
   */
  private readonly children: Int32Array;
  /** Centre and number of the bodies in each cell. */
  private readonly masses: Float32Array;
  /**
   * Cells that `push` still has to visit, with their edge lengths in `sizes`. Both are reused by
   * each call. The depth limit in `insert` keeps the stack below 200 entries.
   */
  private readonly stack = new Int32Array(1024);
  private readonly sizes = new Float64Array(1024);
  private cells = 0;
  private size = 1;
  private readonly low = [0, 0, 0];

  /**
   * Keeps a reference to `places`, so `fill` sees positions that were changed in the same array.
   */
  constructor(private readonly places: Float32Array) {
    const room = Math.max(places.length * 4, 64);
    this.children = new Int32Array(room * 8);
    this.masses = new Float32Array(room * 4);
  }

  /**
   * Rebuilds the tree from the current positions. Call it after they change and before `push`,
   * which reads only the finished tree.
   */
  fill(): void {
    const { places, low } = this;
    const high = [-Infinity, -Infinity, -Infinity];
    low.fill(Infinity);
    for (let i = 0; i < places.length; i++) {
      const value = places[i] as number;
      if (value < (low[i % 3] as number)) low[i % 3] = value;
      if (value > (high[i % 3] as number)) high[i % 3] = value;
    }
    // The factor keeps the outermost body inside the cube. The minimum of 1 gives the cube a size
    // even if all bodies are in one place.
    this.size = Math.max(...high.map((value, axis) => value - (low[axis] as number)), 1) * 1.001;
    this.cells = 0;
    this.addCell();
    for (let node = 0; node < places.length / 3; node++) this.insert(node);
    // Until here, `masses` contains sums. Dividing by the count turns them into the centres that
    // `push` needs.
    for (let cell = 0; cell < this.cells; cell++) {
      const count = this.masses[cell * 4 + 3] as number;
      for (let axis = 0; axis < 3; axis++) (this.masses[cell * 4 + axis] as number) /= count;
    }
  }

  /**
   * The arrays still contain the previous tree, so a cell is cleared when it's taken. The root is
   * cell 0 and never a child, which is why 0 can mean an empty slot.
   */
  private addCell(): number {
    this.children.fill(0, this.cells * 8, this.cells * 8 + 8);
    this.masses.fill(0, this.cells * 4, this.cells * 4 + 4);
    return this.cells++;
  }

  /** In `children`, 0 is empty, n is a cell and -n is the body n - 1. */
  private insert(node: number): void {
    const { places, children, masses } = this;
    const x = places[node * 3] as number;
    const y = places[node * 3 + 1] as number;
    const z = places[node * 3 + 2] as number;
    let [left, top, front] = this.low as [number, number, number];
    let half = this.size / 2;
    let cell = 0;
    // Walks down from the root and adds the body to each cell on the way, until a free slot is
    // found.
    for (let depth = 0; ; depth++) {
      masses[cell * 4] = (masses[cell * 4] as number) + x;
      masses[cell * 4 + 1] = (masses[cell * 4 + 1] as number) + y;
      masses[cell * 4 + 2] = (masses[cell * 4 + 2] as number) + z;
      masses[cell * 4 + 3] = (masses[cell * 4 + 3] as number) + 1;
      const right = x >= left + half ? 1 : 0;
      const below = y >= top + half ? 1 : 0;
      const behind = z >= front + half ? 1 : 0;
      const slot = cell * 8 + right + below * 2 + behind * 4;
      const there = children[slot] as number;
      // Two bodies at the same position: the second one is ignored in this step.
      if (there === 0 || depth > 24 || this.cells * 4 + 8 > masses.length) {
        if (there === 0) children[slot] = -node - 1;
        return;
      }
      left += right * half;
      top += below * half;
      front += behind * half;
      half /= 2;
      if (there > 0) {
        cell = there;
        continue;
      }
      // The slot contains another body. A new cell takes its place and gets that body first. The
      // loop then goes on with `node` in the new cell, and splits again if both fall into the same
      // eighth.
      const other = -there - 1;
      cell = this.addCell();
      children[slot] = cell;
      const [ox, oy, oz] = [
        places[other * 3] as number,
        places[other * 3 + 1] as number,
        places[other * 3 + 2] as number,
      ];
      // Counts only the other body, because the next round adds `node`.
      masses.set([ox, oy, oz, 1], cell * 4);
      const place = (ox >= left + half ? 1 : 0) + (oy >= top + half ? 2 : 0) + (oz >= front + half ? 4 : 0);
      children[cell * 8 + place] = there;
    }
  }

  /** Pushes a body away from the others, more strongly if they touch. */
  push(node: number, speeds: Float32Array, charge: number): void {
    const { places, children, masses, stack, sizes } = this;
    const x = places[node * 3] as number;
    const y = places[node * 3 + 1] as number;
    const z = places[node * 3 + 2] as number;
    let vx = 0;
    let vy = 0;
    let vz = 0;
    let top = 1;
    stack[0] = 0;
    sizes[0] = this.size;
    while (top > 0) {
      const cell = stack[--top] as number;
      // `sizes` contains the edge of the visited cell. Its children are half as long.
      const size = (sizes[top] as number) / 2;
      for (let slot = cell * 8; slot < cell * 8 + 8; slot++) {
        const there = children[slot] as number;
        if (there === 0 || there === -node - 1) continue;
        const body = there < 0;
        const at = body ? (-there - 1) * 3 : there * 4;
        const from = body ? places : masses;
        const dx = x - (from[at] as number);
        const dy = y - (from[at + 1] as number);
        const dz = z - (from[at + 2] as number);
        const square = dx * dx + dy * dy + dz * dz;
        if (!body) {
          // No body in a cube is more than 1.74 edges away from the centre of mass, so beyond this
          // distance the whole cell is out of reach.
          const far = REACH + 2 * size;
          if (square > far * far) continue;
          // Near cells are opened, because the extra push for touching spheres needs single
          // bodies. A cell with an edge of 40 is opened if its centre is closer than 60.
          const near = size / COARSENESS;
          const touch = size + MINIMUM_DISTANCE;
          if (square < near * near || square < touch * touch) {
            stack[top] = there;
            sizes[top++] = size;
            continue;
          }
        }
        if (square > REACH * REACH) continue;
        // Fades to 0 at the border, so that nothing jumps when a body crosses it. At a distance of
        // 65, the factor is 0.75.
        const weight = (body ? 1 : (masses[at + 3] as number)) * (1 - square / (REACH * REACH));
        // Multiplied by the offset below, this gives charge / distance. Closer than 1, the
        // strength no longer grows, and the small addend prevents a division by zero.
        let push = (charge * weight) / (square > 1 ? square : Math.sqrt(square) + 1e-6);
        if (body && square < MINIMUM_DISTANCE * MINIMUM_DISTANCE) {
          const distance = Math.sqrt(square) + 1e-6;
          // Half of the missing distance: at a distance of 10, the body moves by 5, and the other
          // one gets its half in its own call. This doesn't depend on the heat.
          push += (MINIMUM_DISTANCE - distance) / distance / 2;
        }
        vx += dx * push;
        vy += dy * push;
        vz += dz * push;
      }
    }
    speeds[node * 3] = (speeds[node * 3] as number) + vx;
    speeds[node * 3 + 1] = (speeds[node * 3 + 1] as number) + vy;
    speeds[node * 3 + 2] = (speeds[node * 3 + 2] as number) + vz;
  }
}

/** Calculates the layout. Call `step` until it returns false. `places` contains x, y and z of each node. */
export class Forces {
  readonly places: Float32Array;
  private readonly speeds: Float32Array;
  private readonly degrees: Uint32Array;
  private readonly tree: Octree;
  /**
   * Whether there are clusters besides 0. Only then is z tied to the clusters.
   */
  private readonly deep: boolean;
  private readonly gather: number;
  private heat = 1;

  constructor(private readonly shape: Shape) {
    this.places = firstPlaces(shape);
    this.speeds = new Float32Array(this.places.length);
    this.degrees = new Uint32Array(shape.groups.length);
    // A link from a node to itself counts twice.
    for (const end of shape.ends) this.degrees[end] = (this.degrees[end] ?? 0) + 1;
    this.tree = new Octree(this.places);
    this.gather = shape.flat ? GATHER_FLAT : GATHER;
    this.deep = shape.groups.some((group) => group > 0);
  }

  /**
   * Links and repulsion only change `speeds`. `move` comes last, so that all forces of a step see
   * the same positions.
   */
  step(): boolean {
    this.heat -= this.heat * COOLING;
    this.pullLinks();
    this.tree.fill();
    for (let node = 0; node < this.shape.groups.length; node++) this.tree.push(node, this.speeds, -CHARGE * this.heat);
    this.move();
    return this.heat > 0.001;
  }

  private pullLinks(): void {
    const { places, speeds, degrees, heat } = this;
    const { ends, groups } = this.shape;
    // Where the node would be after this step, including the pull of the links handled so far.
    const next = (i: number) => (places[i] as number) + (speeds[i] as number);
    const add = (i: number, speed: number) => {
      speeds[i] = (speeds[i] as number) + speed;
    };
    for (let i = 0; i < ends.length; i += 2) {
      const from = ends[i] as number;
      const to = ends[i + 1] as number;
      if (from === to) continue;
      const a = from * 3;
      const b = to * 3;
      const x = next(b) - next(a);
      const y = next(b + 1) - next(a + 1);
      const z = next(b + 2) - next(a + 2);
      const length = Math.sqrt(x * x + y * y + z * z) + 1e-6;
      const atFrom = degrees[from] as number;
      const atTo = degrees[to] as number;
      // With a length of 40, a heat of 1 and 1 and 3 links, `pull` is 0.5, `start` 0.375 and `end`
      // -0.125. The ends move by 15 and 5, together the 20 that the link is too long.
      const pull = (((length - LINK_LENGTH) / length) * heat) / Math.min(atFrom, atTo);
      // The node with fewer links moves more.
      const start = (pull * atTo) / (atFrom + atTo);
      const end = start - pull;
      add(a, x * start);
      add(a + 1, y * start);
      add(b, x * end);
      add(b + 1, y * end);
      // Links between clusters don't change the depth.
      if (groups[from] !== groups[to]) continue;
      add(a + 2, z * start);
      add(b + 2, z * end);
    }
  }

  private move(): void {
    const { places, speeds, heat, deep, gather } = this;
    const { groups } = this.shape;
    const middle = [0, 0, 0];
    for (let i = 0; i < places.length; i++) {
      const axis = i % 3;
      let speed = speeds[i] as number;
      if (axis < 2) speed -= (places[i] as number) * gather * heat;
      else if (deep)
        speed += ((groups[(i - 2) / 3] as number) * CLUSTER_DEPTH - (places[i] as number)) * DEPTH_PULL * heat;
      // The remaining 60% is stored and carries over into the next step.
      speeds[i] = speed *= 1 - FRICTION;
      places[i] = (places[i] as number) + speed;
      middle[axis] = (middle[axis] as number) + (places[i] as number) / groups.length;
    }
    // Pulls each node to the depth of its cluster, and towards the axis.
    if (deep) middle[2] = 0;
    // Moves the average back to the origin. With several clusters z is left alone, because their
    // depths are absolute.
    for (let i = 0; i < places.length; i++) places[i] = (places[i] as number) - (middle[i % 3] as number);
  }
}
