/*
 * Decides which names and relations are written over the 3D graph and turns them into vertex data.
 * `choose` ranks the candidates and marks those that fit without overlapping; `update` moves and
 * fades them and fills `data`. They share the map `shown`, so `update` can run on each frame while
 * `choose` runs less often. `boxOf` leaves the projected anchor in `spot`, and callers must read
 * it before the next call overwrites it.
 */
import { textScale } from '../../../../design/theme.ts';
import type { Camera } from './camera.ts';
import type { IndexedGraph } from './indexGraph.ts';
import { LABEL } from './painter.web.ts';
import type { Style, TextAtlas } from './TextAtlas.web.ts';

/** How many labels may be visible, and how many candidates are tried. */
const NAMES = { maximum: 28, tried: 80 };
const RELATIONS = { maximum: 22, tried: 60 };
/** Smaller relations are left out. */
const READABLE = 4;
/** Names of darker nodes are left out. */
const MINIMUM_BRIGHTNESS = 0.42;
/**
 * Kept free between labels and at three edges of the canvas; also the tolerance around a name when
 * it is tapped.
 */
const GAP = 4;
/**
 * Milliseconds for a full fade: a frame of 16 ms changes the opacity by 0.1.
 */
const FADE = 160;
/** The user's text size, within limits. */
export const LABEL_SCALE = Math.min(textScale, 1.6);
/** Time for writing new texts, in milliseconds per frame. */
const WRITING_BUDGET_MS = 1.5;

interface Label {
  text: string;
  style: Style;
  /** The node of a name, or both nodes of a relation. */
  from: number;
  /**
   * Equal to `from` for a name, whose `link` is then -1.
   */
  to: number;
  link: number;
  /**
   * False starts the fade-out; the label stays in `shown` until its opacity reaches 0.
   */
  wanted: boolean;
  opacity: number;
  box: Box;
}

interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** How bright a node at this distance is, from 0 to 1. */
type LightOf = (node: number, depth: number) => number;

/**
 * True when two boxes overlap or are closer than `gap`: with a gap of 4, boxes 3 apart meet.
 * Without a gap, boxes that merely touch don't.
 */
const meet = (a: Box, b: Box, gap = 0) =>
  a.x < b.x + b.width + gap && b.x < a.x + a.width + gap && a.y < b.y + b.height + gap && b.y < a.y + a.height + gap;

/** Chooses the visible names and relations, and places them. */
export class Labels {
  /** Vertex data for the painter. */
  readonly data = new Float32Array((NAMES.maximum + RELATIONS.maximum) * 3 * LABEL);
  /**
   * Number of labels valid in `data`; what lies beyond is left over from earlier frames.
   */
  count = 0;
  private readonly shown = new Map<number, Label>();
  private readonly place = new Float32Array(4);
  private readonly spot = new Float32Array(4);
  private taken: Box[] = [];

  constructor(
    private readonly graph: IndexedGraph,
    private readonly camera: Camera,
    private readonly atlas: TextAtlas,
    /** Height of the covered area at the bottom of the canvas. */
    private readonly foot: number,
  ) {}

  /** `seen` are the nodes' positions on the canvas. `marked` nodes and their relations are preferred. */
  choose(places: Float32Array, seen: Float32Array, lightOf: LightOf, marked: number[]): void {
    const { names, labels, ends } = this.graph;
    // All labels start as unwanted, and `show` renews those that win again. The rest fade out
    // instead of vanishing.
    for (const label of this.shown.values()) label.wanted = false;
    this.taken = [];
    let count = 0;
    // Names are placed before relations, so relations get only the room that names leave.
    for (const node of this.bestNames(seen, lightOf, marked)) {
      if (count === NAMES.maximum) break;
      const label = { text: names[node] ?? '', style: 'name', from: node, to: node, link: -1 } as const;
      if (this.show(node, label, places)) count++;
    }
    count = 0;
    for (const link of this.bestRelations(seen, lightOf, marked)) {
      if (count === RELATIONS.maximum) break;
      // The text of a relation must not be wider than its line on the canvas: ends 30 apart across
      // and 40 down leave room for 50.
      const [from = 0, to = 0] = [ends[link * 2], ends[link * 2 + 1]];
      const length = Math.hypot(
        (seen[from * 4] as number) - (seen[to * 4] as number),
        (seen[from * 4 + 1] as number) - (seen[to * 4 + 1] as number),
      );
      const label = { text: labels[link] ?? '', style: 'relation', from, to, link } as const;
      // Relations have keys after those of the nodes: with 10 names, link 3 has key 13, so the two
      // kinds can't collide in `shown`.
      if (this.show(names.length + link, label, places, length)) count++;
    }
  }

  /** Prefers near and bright nodes with many relations. */
  private bestNames(seen: Float32Array, lightOf: LightOf, marked: number[]): number[] {
    const { width, height, focus } = this.camera;
    const { names, degrees } = this.graph;
    const found: { node: number; rank: number }[] = [];
    for (let node = 0; node < names.length; node++) {
      const x = seen[node * 4] as number;
      const y = seen[node * 4 + 1] as number;
      const depth = seen[node * 4 + 2] as number;
      if (depth < 20 || x < 0 || x > width || y < 0 || y > height - this.foot) continue;
      const light = lightOf(node, depth);
      if (light < MINIMUM_BRIGHTNESS) continue;
      // Labels that are already visible rank 30% higher, so close rivals don't keep swapping while
      // the camera moves. With light 1, focus 800, depth 200 and a degree of 6, the rank is 4 * 3
      // = 12, or 15.6 for a visible one.
      const known = this.shown.get(node)?.opacity ? 1.3 : 1;
      const rank = ((light * focus) / depth) * Math.log2(2 + (degrees[node] as number)) * known;
      // Marked nodes come first, but only if they have passed the tests for position and
      // brightness above.
      found.push({ node, rank: marked.includes(node) ? Infinity : rank });
    }
    found.sort((a, b) => b.rank - a.rank);
    return found.slice(0, NAMES.tried).map(({ node }) => node);
  }

  private bestRelations(seen: Float32Array, lightOf: LightOf, marked: number[]): number[] {
    const { ends, labels } = this.graph;
    // The depth at which a length of 1.5 in the graph shrinks to READABLE on the canvas: a focus
    // of 800 gives 300.
    const farthest = (1.5 * this.camera.focus) / READABLE;
    const found: { link: number; depth: number }[] = [];
    for (let link = 0; link < labels.length; link++) {
      const from = ends[link * 2] as number;
      const to = ends[link * 2 + 1] as number;
      const [a, b] = [seen[from * 4 + 2] as number, seen[to * 4 + 2] as number];
      if (from === to || a < 20 || b < 20 || Math.max(a, b) > farthest) continue;
      if (Math.min(lightOf(from, a), lightOf(to, b)) < MINIMUM_BRIGHTNESS) continue;
      const asked = marked.includes(from) || marked.includes(to);
      // Nearer relations come first. Depth 0 puts those of marked nodes ahead of all others.
      found.push({ link, depth: asked ? 0 : a + b });
    }
    found.sort((a, b) => a.depth - b.depth);
    return found.slice(0, RELATIONS.tried).map(({ link }) => link);
  }

  /** False when there is no room for the label. */
  private show(
    key: number,
    label: Pick<Label, 'text' | 'style' | 'from' | 'to' | 'link'>,
    places: Float32Array,
    room = Infinity,
  ): boolean {
    const { width, height } = this.camera;
    const box = this.boxOf(label, places);
    const inside =
      box.x > GAP && box.x + box.width < width - GAP && box.y > GAP && box.y + box.height < height - this.foot;
    // A rejected label returns before anything is stored, so it takes no room from later
    // candidates.
    if (!inside || box.width > room || this.taken.some((other) => meet(box, other, GAP))) return false;
    this.taken.push(box);
    if (label.style === 'name') {
      // The node itself stays free.
      const radius = (2 * this.camera.focus) / (this.spot[2] as number);
      // `spot` still holds the node's centre from `boxOf`. At focus 800 and depth 200 the radius
      // is 8, so a square of 16 is reserved around it.
      const [x = 0, y = 0] = this.spot;
      this.taken.push({ x: x - radius, y: y - radius, width: 2 * radius, height: 2 * radius });
    }
    // A label that is still fading out keeps its entry and brightens again from its present
    // opacity.
    const known = this.shown.get(key);
    if (known) known.wanted = true;
    else this.shown.set(key, { ...label, wanted: true, opacity: 0, box });
    return true;
  }

  /** Names stand above their sphere, relations in the middle of their line. Stores the position in `spot`. */
  private boxOf(
    { text, style, from, to, link }: Pick<Label, 'text' | 'style' | 'from' | 'to' | 'link'>,
    places: Float32Array,
  ): Box {
    this.graph.middle(places, from, to, link, this.place);
    this.camera.project(this.place, this.spot);
    const [x = 0, y = 0, depth = 0] = this.spot;
    const near = this.camera.focus / Math.max(depth, 1);
    const name = style === 'name';
    // Text grows as it gets nearer, but only within limits. At focus 800 and depth 200 `near` is
    // 4, so a name gets 12.4 / 18, about 0.69 of its measured size, before the user's scale is
    // applied.
    const own = name ? Math.min(Math.max(3.1 * near, 11), 19) / 18 : Math.min(Math.max(1.6 * near, 9.5), 12) / 12;
    const size = own * LABEL_SCALE;
    const shape = this.atlas.measure(text, style);
    const [width, height] = [shape.width * size, shape.height * size];
    return { x: x - width / 2, y: name ? y - height - 2.6 * near - 2 : y - height / 2, width, height };
  }

  /** Moves and fades the labels. True while it isn't finished. */
  update(places: Float32Array, lightOf: LightOf, passed: number): boolean {
    // An infinite `passed` completes every possible fade in this one call.
    let busy = false;
    const start = performance.now();
    this.count = 0;
    for (const [key, label] of this.shown) {
      const { text, style, from, to, wanted } = label;
      label.box = this.boxOf(label, places);
      const depth = this.spot[2] as number;
      let { slot, fresh } = this.atlas.find(text, style);
      // Texts over the time budget wait for a later frame; `busy` stays true for them, so that
      // frame is requested.
      if (wanted && !fresh && performance.now() - start < WRITING_BUDGET_MS) {
        this.atlas.write(text, style);
        ({ slot, fresh } = this.atlas.find(text, style));
      }
      const goal = wanted && slot ? 1 : 0;
      const step = passed / FADE;
      label.opacity = goal ? Math.min(label.opacity + step, 1) : Math.max(label.opacity - step, 0);
      if (label.opacity !== goal || (wanted && !fresh)) busy = true;
      // Removing the current entry is allowed while iterating over a Map.
      if (!wanted && label.opacity === 0) this.shown.delete(key);
      // `data` has room for 150 labels, three times the number chosen at once, because labels on
      // their way out are drawn as well.
      if (!slot || label.opacity === 0 || depth < 5 || (this.count + 1) * LABEL > this.data.length) continue;
      const { x, y, width, height } = label.box;
      const light = Math.min(lightOf(from, depth), lightOf(to, depth));
      this.data.set([x, y, width, height], this.count * LABEL);
      this.data.set([slot.x, slot.y, slot.width, slot.height], this.count * LABEL + 4);
      // Labels dim with their darker end but stay legible: light 0.5 gives 0.75 of the opacity,
      // light 0 still 0.35.
      this.data[this.count * LABEL + 8] = label.opacity * Math.min(0.35 + light * 0.8, 1);
      this.count++;
    }
    return busy;
  }

  /** The node whose name is at this point. */
  nodeAt(x: number, y: number): number | undefined {
    // Uses the boxes of the last `update`, so the answer matches what was last placed. Names that
    // have mostly faded can't be hit.
    for (const { box, style, from, opacity } of this.shown.values())
      if (style === 'name' && opacity > 0.3 && meet(box, { x, y, width: 0, height: 0 }, GAP)) return from;
    return undefined;
  }
}
