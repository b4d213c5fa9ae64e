/*
 * Draws a network of labelled circles on a square canvas. The constructor turns nodes into circles
 * and edges into lines, then sends the indices of the ends to a worker. Its answers bring
 * coordinates, which `receive` scales and fits into the view until the user moves it. Changes of
 * places or view end in `drawSoon`, which draws in the next frame. The owner has to call `close`
 * to stop the worker and a waiting frame.
 */
import { CLUSTER_COLOURS, colour, fonts, shade } from '../../../../design/theme.ts';
import { isMotionReduced } from '../../../components/theme/reducedMotion.ts';
import type { ClusterNetwork } from '../../../services/memory/browser/clusterNetwork.ts';
import { listenToFingers } from './gestures.web.ts';
import type { Places } from './layout.worker.ts';

/** Points per unit of the layout. Leaves room for the texts on lines. */
const SPREAD = 5.5;
/**
 * Font size and distance between lines, in points at scale 1.
 */
const NAME = { size: 14, line: 17 };
const RELATION = { size: 11, line: 13 };
const MARGIN = 8;
/** Smaller texts are not drawn. */
const READABLE = 4;
/**
 * Distance between the middles of neighbouring curves that join the same two circles.
 */
const BOW = 36;

type Place = [x: number, y: number];

interface Circle {
  x: number;
  y: number;
  radius: number;
  fill: string;
  lines: string[];
}

interface Line {
  from: Circle;
  to: Circle;
  lines: string[];
  /** Offset of the curve, when several lines join the same circles. */
  bow: number;
}

/** Draws names as circles with lines between them. The user can move and zoom. Draws only when something changes. */
export class NetworkDrawing {
  private readonly canvas = document.createElement('canvas');
  private readonly pen = this.canvas.getContext('2d') as CanvasRenderingContext2D;
  private readonly end = new AbortController();
  private readonly worker = new Worker(new URL('./layout.worker.ts', import.meta.url), { type: 'module' });
  private readonly circles: Circle[];
  private readonly lines: Line[];
  /**
   * `x` and `y` shift the origin of the layout from the centre of the canvas, in points on the
   * screen. They are not multiplied by `scale` when drawing.
   */
  private readonly view = { x: 0, y: 0, scale: 1 };
  /**
   * Set by the first move or zoom. From then on, new places no longer change the view.
   */
  private isMoved = false;
  /**
   * Handle of the waiting frame, or 0 if there is none.
   */
  private request = 0;

  constructor(
    box: HTMLElement,
    { nodes, edges }: ClusterNetwork,
    private readonly side: number,
  ) {
    // Circles keep the order of the nodes. `placeOf`, `ends` and the places from the worker all
    // rely on the same index.
    this.circles = nodes.map(({ label, colour: index }) => this.circleOf(label.split('\n'), index));
    const placeOf = new Map(nodes.map(({ id }, i) => [id, i]));
    // A flat list of pairs: edge 3 has its ends at the positions 6 and 7.
    const ends = edges.flatMap(({ from, to }) => [placeOf.get(from) ?? 0, placeOf.get(to) ?? 0]);
    this.lines = this.bowed(
      edges.map(({ label }, i) => ({
        from: this.circles[ends[i * 2] ?? 0] as Circle,
        to: this.circles[ends[i * 2 + 1] ?? 0] as Circle,
        lines: label.split('\n'),
        bow: 0,
      })),
    );

    const { canvas } = this;
    // The canvas has real pixels, while its style sets the shown size. A side of 300 at a pixel
    // ratio of 2 gives 600 pixels.
    canvas.width = canvas.height = Math.round(side * devicePixelRatio);
    canvas.style.cssText = 'display:block;width:100%;height:100%;touch-action:none;cursor:grab';
    canvas.setAttribute('aria-hidden', 'true');
    box.append(canvas);
    listenToFingers(canvas, this.end.signal, {
      turn: (dx, dy) => this.move(1, dx, dy),
      pinch: (factor, dx, dy) => this.move(factor, dx, dy),
      tap: () => {},
      hover: () => {},
    });
    this.worker.onmessage = ({ data }: MessageEvent<Places>) => this.receive(data);
    // The new array is filled with zeros, so the nodes share group 0.
    this.worker.postMessage({ groups: new Uint16Array(nodes.length), ends: Uint32Array.from(ends), flat: true });
  }

  private circleOf(lines: string[], index: number): Circle {
    // Has to be the font that `write` uses for names, or the measured radius won't fit the text.
    this.pen.font = `600 ${NAME.size}px ${fonts.sans}`;
    const width = Math.max(...lines.map((line) => this.pen.measureText(line).width));
    // Half the diagonal of the text block, so that its corners stay inside the circle. Three lines
    // of 17 with a width of 68 have a diagonal of 85, so the radius is 42.5 + 8 = 50.5.
    const radius = Math.hypot(width, lines.length * NAME.line) / 2 + MARGIN;
    return { x: 0, y: 0, radius, lines, fill: CLUSTER_COLOURS[index % CLUSTER_COLOURS.length] ?? colour.primary };
  }

  private bowed(lines: Line[]): Line[] {
    const pairs = new Map<string, Line[]>();
    for (const line of lines) {
      // Sorting gives A to B and B to A the same key, so they are spread as one group.
      const pair = [line.from, line.to].map((end) => this.circles.indexOf(end)).sort();
      pairs.set(pair.join(), [...(pairs.get(pair.join()) ?? []), line]);
    }
    for (const pair of pairs.values())
      for (const [i, line] of pair.entries()) {
        // `lead` bends a line sideways to its direction, so a line the other way would bend to the
        // opposite side. The sign undoes this, and opposite lines don't fall on each other.
        const side = this.circles.indexOf(line.from) < this.circles.indexOf(line.to) ? 1 : -1;
        // Spreads the curves evenly around the straight line: two get -18 and 18, three get -36, 0
        // and 36, before the sign.
        line.bow = side * (i - (pair.length - 1) / 2) * BOW;
      }
    return lines;
  }

  private receive({ places, settled }: Places): void {
    // Settled places are the last ones needed. With reduced motion the steps before them are
    // skipped, so the circles appear at their final places.
    if (settled) this.worker.terminate();
    else if (isMotionReduced()) return;
    for (const [i, circle] of this.circles.entries()) {
      // Each circle has three numbers in `places`, and the third isn't used here.
      circle.x = (places[i * 3] ?? 0) * SPREAD;
      circle.y = (places[i * 3 + 1] ?? 0) * SPREAD;
    }
    if (!this.isMoved) this.fit();
    this.drawSoon();
  }

  /** Scales down to show everything. */
  private fit(): void {
    // The outermost edge on one side, including the radius. Side -1 turns the search for the
    // largest value into one for the smallest: circles of radius 5 at -10 and 20 give -15 on the
    // left and 25 on the right.
    const edge = (axis: 'x' | 'y', side: 1 | -1) =>
      side * this.circles.reduce((most, circle) => Math.max(most, side * circle[axis] + circle.radius), -Infinity);
    const [left, right, top, bottom] = [edge('x', -1), edge('x', 1), edge('y', -1), edge('y', 1)];
    // At most 1, so a small network isn't enlarged. With a side of 400 and an extent of 768, the
    // scale is 384 / 768 = 0.5.
    const scale = Math.min((this.side - 2 * MARGIN) / Math.max(right - left, bottom - top), 1);
    Object.assign(this.view, { scale, x: -((left + right) / 2) * scale, y: -((top + bottom) / 2) * scale });
  }

  private move(factor: number, dx: number, dy: number): void {
    const { view } = this;
    // A factor above 1 zooms out.
    const scale = Math.min(Math.max(view.scale / factor, 0.02), 4);
    // Taken from the limited scale, so the view doesn't shift when zooming further at a limit.
    // Multiplying the offset by it keeps the point at the centre of the canvas in place.
    const grown = scale / view.scale;
    Object.assign(view, { scale, x: view.x * grown + dx, y: view.y * grown + dy });
    this.isMoved = true;
    this.drawSoon();
  }

  private drawSoon(): void {
    // Several changes before the next frame share one drawing.
    if (!this.request) this.request = requestAnimationFrame(() => this.draw());
  }

  private draw(): void {
    this.request = 0;
    const { pen, view, side } = this;
    // The transformation persists between frames, so it is reset first. Clearing then works in
    // real pixels, and the scales and the shift are applied anew.
    pen.setTransform(1, 0, 0, 1, 0, 0);
    pen.clearRect(0, 0, this.canvas.width, this.canvas.height);
    pen.scale(devicePixelRatio, devicePixelRatio);
    pen.translate(side / 2 + view.x, side / 2 + view.y);
    pen.scale(view.scale, view.scale);
    pen.lineJoin = 'round';
    pen.textAlign = 'center';
    pen.textBaseline = 'middle';
    pen.strokeStyle = colour.muted;
    pen.lineWidth = 1.5;
    pen.beginPath();
    // The lines form one path, which has to be stroked before `write` changes the pen. Circles
    // come last and cover the ends of the lines, which run to their centres.
    const places = this.lines.map((line) => this.lead(line));
    pen.stroke();
    for (const [i, { lines }] of this.lines.entries()) this.write(lines, places[i] ?? [0, 0], RELATION, colour.dialog);
    for (const { x, y, radius, fill, lines } of this.circles) {
      pen.fillStyle = fill;
      pen.beginPath();
      pen.arc(x, y, radius, 0, 2 * Math.PI);
      pen.fill();
      this.write(lines, [x, y], NAME, shade(0.35));
    }
  }

  /** Adds a line to the path and returns the position of its text. */
  private lead({ from, to, bow }: Line): Place {
    const { pen } = this;
    if (from === to) {
      // A line from a circle to itself is a ring around the circle's top point. The circle later
      // covers its lower part, and the text sits on the ring's top.
      const size = from.radius * 0.7 + Math.abs(bow);
      const y = from.y - from.radius;
      pen.moveTo(from.x + size, y);
      pen.arc(from.x, y, size, 0, 2 * Math.PI);
      return [from.x, y - size];
    }
    const [wayX, wayY] = [to.x - from.x, to.y - from.y];
    // Circles with the same centre have a distance of 0, and the 1 avoids dividing by it.
    const share = bow / (Math.hypot(wayX, wayY) || 1);
    // The middle of the curve. From (0, 0) to (100, 0) with a bow of 36 it is (50, 36), and the
    // control point is (50, 72).
    const [x, y] = [(from.x + to.x) / 2 - wayY * share, (from.y + to.y) / 2 + wayX * share];
    pen.moveTo(from.x, from.y);
    // The middle of the curve is halfway to its control point.
    pen.quadraticCurveTo(2 * x - (from.x + to.x) / 2, 2 * y - (from.y + to.y) / 2, to.x, to.y);
    return [x, y];
  }

  private write(lines: string[], [x, y]: Place, { size, line }: typeof NAME, halo: string): void {
    const { pen } = this;
    // At a scale of 0.3, names have 4.2 points and are drawn, while relations have 3.3 and are
    // left out.
    if (size * this.view.scale < READABLE) return;
    pen.font = `600 ${size}px ${fonts.sans}`;
    pen.strokeStyle = halo;
    pen.fillStyle = colour.text;
    pen.lineWidth = 4;
    // The outlines of all lines come first, so that none covers the letters of a neighbouring
    // line.
    for (const draw of ['strokeText', 'fillText'] as const)
      for (const [i, text] of lines.entries()) pen[draw](text, x, y + (i - (lines.length - 1) / 2) * line);
  }

  close(): void {
    this.end.abort();
    cancelAnimationFrame(this.request);
    this.worker.terminate();
    this.canvas.remove();
  }
}
