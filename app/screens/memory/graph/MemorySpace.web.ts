/*
 * Runs the 3D graph on a canvas: a worker computes the layout, and this class animates nodes,
 * light, camera and labels towards their targets. Worker messages replace `goal`, and each frame
 * moves `places` closer to it; likewise `mood` follows `light`. Whatever changes a target calls
 * `wake`, which requests a frame, and frames go on until `draw` reports that nothing moves. `aim`
 * recomputes the camera's target as the layout changes, and steering by hand clears it. `close`
 * must be called at the end, as the worker, observers and listeners live outside React.
 */
import { fonts, memoryLights } from '../../../../design/theme.ts';
import type { MemoryGraph } from '../../../services/memory/browser/memoryGraph.ts';
import { Camera, lookFrom, type Pose } from './camera.ts';
import { CLUSTER_DEPTH, firstPlaces } from './forces.ts';
import { listenToFingers } from './gestures.web.ts';
import { indexGraph } from './indexGraph.ts';
import { LABEL_SCALE, Labels } from './Labels.ts';
import type { Places } from './layout.worker.ts';
import { hazeFrom, Painter } from './painter.web.ts';
import { ATLAS_SIZE, TextAtlas } from './TextAtlas.web.ts';

interface Options {
  /** No animations: the graph appears when its layout is complete. */
  still: boolean;
  /** A tap on a node or its name; undefined for a tap elsewhere. */
  onTap: (node: number | undefined) => void;
  /** Called when WebGL isn't available. */
  onFailure: (error: unknown) => void;
}

/** Height of the timeline, which covers the bottom of the view. */
const TIMELINE_HEIGHT = 104;
const LIFT = 30;
/**
 * Upper limit for the pixel ratio: a screen with ratio 3 is drawn at 2, with 4 instead of 9 pixels
 * per CSS pixel.
 */
const SHARPEST = 2;
/**
 * Milliseconds before the camera leaves the overview for the newest cluster.
 */
const OVERVIEW = 1000;
/** Milliseconds: for nodes to move to their places, and for the light to change to another cluster. */
const DRIFT = 110;
const DUSK = 350;
/**
 * Minimum milliseconds between two selections of labels while something moves.
 */
const LABEL_PAUSE = 90;
/**
 * Reach of a tap around a sphere's centre, in CSS pixels, for spheres that look smaller than this.
 */
const FINGER = 24;

/** Draws memories as glowing spheres, with the newest in front. Frames are drawn only while something moves. */
export class MemorySpace {
  private readonly canvas = document.createElement('canvas');
  /**
   * Aborting it removes the listeners and observers, and also tells `wake` that the drawing is
   * closed.
   */
  private readonly end = new AbortController();
  private readonly graph;
  private readonly camera: Camera;
  private readonly worker: Worker;
  private readonly atlas: TextAtlas;
  private readonly labels: Labels;
  /** x, y, z and time cluster of each node, padded to full texture rows. */
  private readonly places: Float32Array;
  /**
   * Target positions with three values per node, unlike the four in `places`. Each accepted layout
   * replaces the array.
   */
  private goal: Float32Array;
  /**
   * Projected `places`. They can be older than the current frame, so `nodeAt` projects again
   * before using them.
   */
  private readonly seen: Float32Array;
  private painter?: Painter;
  private haze = hazeFrom(1);
  /**
   * The light as currently drawn, plus the marked nodes, where -1 means none. `fade` moves
   * `cluster` and `dark` towards `light`.
   */
  private readonly mood = { cluster: 0, dark: 0, chosen: -1, focused: -1 };
  private light = { cluster: 0, dark: 0 };
  /** The camera follows this target during the layout, until the user moves it. */
  private aim: (() => Pose) | undefined;
  private drifting = false;
  private isSettled = false;
  private isDrawn = false;
  private inView = true;
  /**
   * Id of the pending frame, or 0 if there is none; this keeps `wake` from requesting two.
   */
  private request = 0;
  /**
   * Time of the previous frame; 0 after a rest, so that the rest isn't counted as passed time.
   */
  private last = 0;
  private labelled = 0;
  private readonly start: ReturnType<typeof setTimeout>;

  constructor(
    box: HTMLElement,
    data: MemoryGraph,
    private readonly options: Options,
  ) {
    const { canvas, end } = this;
    const { signal } = end;
    this.graph = indexGraph(data, memoryLights);
    const { groups, ends } = this.graph;
    this.goal = firstPlaces({ groups, ends });
    // Four values per node in rows of 64 nodes: 65 nodes need two rows, or 512 values.
    this.places = new Float32Array(Math.ceil(groups.length / 64) * 256);
    this.seen = new Float32Array(this.places.length);
    for (const [node, group] of groups.entries())
      this.places.set([...this.goal.subarray(node * 3, node * 3 + 3), group], node * 4);

    this.camera = new Camera(options.still);
    this.camera.lift = LIFT;
    const scale = Math.min(devicePixelRatio, SHARPEST);
    // The painter is looked up on each write, because it doesn't exist yet here and is replaced
    // when the graphics context is restored.
    this.atlas = new TextAtlas(scale * LABEL_SCALE, (...text) => this.painter?.write(...text));
    this.labels = new Labels(this.graph, this.camera, this.atlas, TIMELINE_HEIGHT);

    // Comes before the canvas is inserted and the worker started, so a browser without WebGL 2
    // throws while there is nothing to clean up.
    this.setUp();
    canvas.style.cssText = 'display:block;width:100%;height:100%;touch-action:none';
    canvas.setAttribute('aria-hidden', 'true');
    box.append(canvas);
    // Browsers restore a lost context only if the default action is prevented. The restored
    // context is empty, so `setUp` then builds a new painter.
    canvas.addEventListener('webglcontextlost', (event) => event.preventDefault(), { signal });
    canvas.addEventListener('webglcontextrestored', () => this.setUp(), { signal });

    const sizes = new ResizeObserver(() => this.resize());
    sizes.observe(canvas);
    const views = new IntersectionObserver(([entry]) => {
      this.inView = entry?.isIntersecting ?? true;
      this.wake();
    });
    views.observe(canvas);
    signal.addEventListener('abort', () => {
      sizes.disconnect();
      views.disconnect();
    });
    document.addEventListener('visibilitychange', () => this.wake(), { signal });
    const font = `700 18px ${fonts.sans}`;
    const rewrite = () => {
      this.atlas.clear();
      this.wake();
    };
    // Text written before the font has arrived would keep the shapes of a fallback font, so the
    // atlas is emptied and refilled once loading ends.
    if (!document.fonts.check(font)) document.fonts.load(font).then(rewrite, rewrite);

    this.worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
    this.worker.onmessage = ({ data }: MessageEvent<Places>) => this.receive(data);
    // Without a transfer list the arrays are cloned, so this thread can go on using them.
    this.worker.postMessage({ groups, ends });
    listenToFingers(canvas, signal, {
      turn: (dx, dy) => this.steer(() => this.camera.turn(dx, dy)),
      pinch: (factor, dx, dy) =>
        this.steer(() => {
          this.camera.zoom(factor);
          this.camera.shift(dx, dy);
        }),
      tap: (x, y) => options.onTap(this.nodeAt(x, y)),
      hover: (x, y) => {
        canvas.style.cursor = this.nodeAt(x, y) === undefined ? 'grab' : 'pointer';
      },
    });
    // Flies only if the overview is still the target, so a user who has already steered or chosen
    // something isn't interrupted.
    this.start = setTimeout(() => {
      if (this.aim === this.overview && !options.still) this.flyToNewest();
    }, OVERVIEW);
    this.resize();
    this.aim = this.overview;
    this.camera.jump(this.overview());
    if (!options.still) canvas.animate({ opacity: [0, 1] }, { duration: 400, easing: 'ease-out' });
  }

  private setUp(): void {
    const gl = this.canvas.getContext('webgl2', { alpha: false, antialias: true, powerPreference: 'low-power' });
    if (!gl) throw new Error("This browser can't draw in three dimensions.");
    const { tints, drawn, straight } = this.graph;
    this.painter = new Painter(gl, { places: this.places, tints, links: drawn, straight }, ATLAS_SIZE);
    this.painter.move();
    this.atlas.clear();
    this.wake();
  }

  private resize(): void {
    const { canvas, camera } = this;
    const scale = Math.min(devicePixelRatio, SHARPEST);
    const { clientWidth: width, clientHeight: height } = canvas;
    // A hidden canvas measures 0; the previous size is kept until it is laid out again.
    if (!width || !height) return;
    Object.assign(camera, { width, height });
    canvas.width = Math.round(width * scale);
    canvas.height = Math.round(height * scale);
    // Resizing clears the canvas, so it is drawn at once.
    if (this.isDrawn) this.draw(performance.now());
    this.wake();
  }

  private receive({ places, settled }: Places): void {
    this.isSettled = settled;
    if (settled) this.worker.terminate();
    // Without animations the intermediate layouts are dropped, and the settled one is the first to
    // be shown.
    if (this.options.still && !settled) return;
    this.goal = places;
    this.drifting = true;
    // Without animations the camera goes to the newest cluster as soon as the layout settles.
    // Otherwise it follows its present target, recomputed from the new `goal`.
    if (this.options.still && this.aim === this.overview) this.flyToNewest();
    else if (this.aim) this.camera.follow(this.aim());
    this.wake();
  }

  /** Shows all nodes, slightly from the side. */
  private readonly overview = (): Pose => {
    // Looks at the mean position of all nodes. The distance grows with their spread: a root mean
    // square of 50 gives 60 + 220 = 280. Without nodes the loops don't run, and the distance is
    // 60.
    const middle = [0, 0, 0];
    const count = this.goal.length / 3;
    for (const [i, value] of this.goal.entries()) middle[i % 3] = (middle[i % 3] ?? 0) + value / count;
    const [x = 0, y = 0, z = 0] = middle;
    let square = 0;
    for (const [i, value] of this.goal.entries()) square += (value - (middle[i % 3] ?? 0)) ** 2 / count;
    return { x, y, z, yaw: 0.7, pitch: 0.3, distance: 60 + 4.4 * Math.sqrt(square) };
  };

  private steer(move: () => void): void {
    // Without a target, neither later layouts nor the opening timer can pull the camera away from
    // the user.
    this.aim = undefined;
    move();
    this.wake();
  }

  private placeOf(node: number): { x: number; y: number; z: number } {
    const [x = 0, y = 0, z = 0] = this.goal.subarray(node * 3, node * 3 + 3);
    return { x, y, z };
  }

  /**
   * Picks a node of the cluster at random, or returns undefined if the cluster is empty.
   */
  private anyOf(cluster: number): number | undefined {
    const nodes = [...this.graph.groups.keys()].filter((node) => this.graph.groups[node] === cluster);
    return nodes[Math.floor(Math.random() * nodes.length)];
  }

  private flyToNewest(): void {
    const node = this.anyOf(this.graph.last);
    if (node !== undefined) this.flyTo(node);
  }

  /** Moves the camera in front of a node. */
  flyTo(node: number): void {
    // Passed as a function because the node may still move: `receive` evaluates it again for each
    // new layout.
    this.fly(() => {
      const at = this.placeOf(node);
      const distance = Math.hypot(at.x, at.y, at.z);
      // Puts the eye 100 beyond the node on the line from the origin: a node at distance 50 gets
      // share 3, so the eye is at 150. A node at the origin has no such direction and is viewed
      // along z instead.
      const share = 1 + 100 / distance;
      return lookFrom(distance ? { x: at.x * share, y: at.y * share, z: at.z * share } : { x: 0, y: 0, z: 100 }, at);
    });
  }

  private fly(to: () => Pose): void {
    this.aim = to;
    this.camera.fly(to, performance.now());
    this.wake();
  }

  /** Marks a node and moves the camera there. */
  choose(node: number): void {
    this.mood.chosen = node;
    // While one cluster is highlighted, the light moves along to the cluster of the chosen node.
    if (this.light.dark) this.light.cluster = this.graph.groups[node] ?? 0;
    this.flyTo(node);
  }

  /** The node with the keyboard focus. */
  focus(node: number | undefined): void {
    this.mood.focused = node ?? -1;
    // Losing the focus only redraws the marks; the camera stays where it is.
    if (node === undefined) this.wake();
    else this.flyTo(node);
  }

  /** Highlights one time cluster and moves the camera there. Undefined highlights all. */
  showCluster(cluster: number | undefined): void {
    if (cluster === undefined) {
      // Keeps the cluster number, so the darkness lifts in place instead of sliding to another
      // cluster.
      this.light = { ...this.light, dark: 0 };
      this.mood.chosen = -1;
      this.wake();
      return;
    }
    // With everything lit, the light starts directly at the new cluster. If another one is
    // highlighted, it glides across from there.
    if (this.mood.dark < 0.01) this.mood.cluster = cluster;
    if (this.graph.groups[this.mood.chosen] !== cluster) this.mood.chosen = -1;
    this.light = { cluster, dark: 1 };
    // Chosen once, outside the function below; otherwise each new layout would send the camera to
    // another random node.
    const node = this.anyOf(cluster);
    const z = cluster * CLUSTER_DEPTH;
    this.fly(() => {
      if (node === undefined) return lookFrom({ x: 0, y: 0, z: z + 200 }, { x: 0, y: 0, z });
      const at = this.placeOf(node);
      return lookFrom({ x: at.x + 40, y: at.y + 40, z: at.z + 150 }, at);
    });
  }

  turn(dx: number, dy: number): void {
    this.steer(() => this.camera.turn(dx, dy));
  }

  zoom(factor: number): void {
    this.steer(() => this.camera.zoom(factor));
  }

  /** The sphere at this point, else a name, else the nearest sphere within reach. */
  private nodeAt(x: number, y: number): number | undefined {
    const { camera, places, seen } = this;
    camera.project(places, seen);
    let [hit, hitDepth]: [number | undefined, number] = [undefined, Infinity];
    let [close, closeRank]: [number | undefined, number] = [undefined, Infinity];
    for (let node = 0; node < this.graph.names.length; node++) {
      const depth = seen[node * 4 + 2] as number;
      // Skips nodes behind or very near the camera, and those too dark to be seen.
      if (depth < 5 || this.lightOf(node, depth) < 0.1) continue;
      const away = Math.hypot((seen[node * 4] as number) - x, (seen[node * 4 + 1] as number) - y);
      const radius = (2 * camera.focus) / depth;
      // Prefers spheres whose edge is closest, and nearer ones among similar distances. At focus
      // 800 and depth 200 the radius is 8, so a tap 20 away ranks 20 - 8 + 1 = 13.
      const rank = away - radius + depth / 200;
      // Spheres with a radius of 5 or less don't count as direct hits, so a name at the same point
      // wins over them.
      if (away < radius && radius > 5 && depth < hitDepth) [hit, hitDepth] = [node, depth];
      if (away < Math.max(radius, FINGER) && rank < closeRank) [close, closeRank] = [node, rank];
    }
    return hit ?? this.labels.nodeAt(x, y) ?? close;
  }

  /** The brightness of a node, calculated as in the shaders. */
  private readonly lightOf = (node: number, depth: number): number => {
    const { cluster, dark } = this.mood;
    const haze = Math.exp(-Math.max(depth - this.haze[0], 0) * this.haze[1]);
    if (!dark) return haze;
    const away = (this.graph.groups[node] as number) - cluster;
    // At full darkness the highlighted cluster keeps its brightness of 1, its neighbours drop to
    // about 0.24 and distant ones approach 0.07. A fractional `cluster` during a change lets the
    // light glide between them.
    return haze * (1 - dark + dark * (0.07 + 0.93 * Math.exp(-1.7 * away * away)));
  };

  private wake(): void {
    // Out of view, in a hidden tab or after closing, the pending frame is cancelled. The observers
    // and the visibility listener call this again when the view returns.
    const seen = this.inView && !document.hidden && !this.end.signal.aborted;
    if (!seen) {
      cancelAnimationFrame(this.request);
      this.request = 0;
    } else if (!this.request) this.request = requestAnimationFrame((now) => this.frame(now));
  }

  private frame(now: number): void {
    // Cleared first, because `wake` requests the next frame only when none is pending.
    this.request = 0;
    this.isDrawn = true;
    try {
      if (this.draw(now)) this.wake();
      else this.last = 0;
    } catch (error) {
      // No further frame is requested after an error, so a broken drawing doesn't fail again on
      // each frame.
      this.options.onFailure(error);
    }
  }

  /** True while something is moving. */
  private draw(now: number): boolean {
    const { camera, labels, painter, places, seen, mood } = this;
    if (!painter || (this.options.still && !this.isSettled)) return false;
    // Returning true keeps asking on each frame until the painter is ready.
    if (!painter.isReady()) return true;
    // Limited to 60 ms, so a stalled page doesn't make everything leap; the first frame after a
    // rest counts as 16 ms.
    const passed = this.last ? Math.min(Math.max(now - this.last, 0), 60) : 16;
    this.last = now;
    // All three steps run before their results are combined. Joining the calls with `||` would
    // skip the later ones while an earlier one is moving.
    const drifted = this.drift(passed);
    const faded = this.fade(passed);
    const moved = camera.step(now, passed);
    const busy = drifted || faded || moved;
    this.haze = hazeFrom(camera.distance);
    // Choosing labels is limited while things move, but happens on every frame without movement,
    // so the final selection fits the final view.
    if (now - this.labelled > LABEL_PAUSE || !busy) {
      this.labelled = now;
      camera.project(places, seen);
      labels.choose(places, seen, this.lightOf, [mood.focused, mood.chosen]);
    }
    const writing = labels.update(places, this.lightOf, this.options.still ? Infinity : passed);
    painter.draw(camera, mood, labels.data, labels.count);
    return busy || writing;
  }

  private drift(passed: number): boolean {
    if (!this.drifting) return false;
    const { places, goal } = this;
    // The share depends on the time passed, so the speed is the same at any frame rate: 16 ms
    // covers about 13.5% of the remaining way.
    const share = this.options.still ? 1 : 1 - Math.exp(-passed / DRIFT);
    let farthest = 0;
    for (let i = 0; i < goal.length; i++) {
      // Converts an index of three values per node to one of four: index 4, the y of node 1,
      // becomes 5. The time cluster in each fourth place stays untouched.
      const at = i + Math.floor(i / 3);
      const way = (goal[i] as number) - (places[at] as number);
      places[at] = (places[at] as number) + way * share;
      farthest = Math.max(farthest, Math.abs(way));
    }
    this.painter?.move();
    // Stops once the longest way left after this step is 0.02 or less.
    this.drifting = farthest * (1 - share) > 0.02;
    return this.drifting;
  }

  private fade(passed: number): boolean {
    const { mood, light } = this;
    // About 95% of the change is done after DUSK milliseconds.
    const share = this.options.still ? 1 : 1 - Math.exp((-3 * passed) / DUSK);
    const left = Math.max(Math.abs(light.cluster - mood.cluster), Math.abs(light.dark - mood.dark));
    // The approach alone would never quite arrive, so tiny differences are set to the target. The
    // next frame then finds no difference and reports rest.
    const near = left < 0.005;
    mood.cluster = near ? light.cluster : mood.cluster + (light.cluster - mood.cluster) * share;
    mood.dark = near ? light.dark : mood.dark + (light.dark - mood.dark) * share;
    return left > 0;
  }

  /** Frees the graphics card, the worker and every listener. */
  close(): void {
    // Comes first, so nothing below can wake the drawing again, and the loss of the context no
    // longer reaches the listeners.
    this.end.abort();
    clearTimeout(this.start);
    cancelAnimationFrame(this.request);
    this.worker.terminate();
    // Gives up the graphics memory at once instead of waiting for garbage collection. Asking for
    // the same context type returns the existing context.
    this.canvas.getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext();
    this.canvas.remove();
  }
}
