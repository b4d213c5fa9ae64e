/*
 * Packs texts into a texture, row by row, in two halves that are filled in turn. `measure` wraps a
 * text and remembers its shape. `write` reserves a place, draws the text on a small canvas and
 * hands that to `store`, which the owner supplies. `find` tells the owner whether a text has a
 * place and whether it should be written again before its half is reused.
 */
import { colour, fonts, shade } from '../../../../design/theme.ts';

export const ATLAS_SIZE = 2048;
const HALF = ATLAS_SIZE / 2;
const MAX_LINES = 3;
/** Largest size of a text, in points. */
const WIDEST = 270;
/**
 * Has to hold `MAX_LINES` lines of the largest style: 3 * 18 * 1.2 + 2 * 4 = 72.8.
 */
const HIGHEST = 80;
/**
 * Empty pixels to the right of and below a text, which keep it apart from its neighbours.
 */
const EDGE = 4;

export type Style = 'name' | 'relation';

const styles = {
  name: { size: 18, weight: 700, foreground: colour.text, edge: 4, widest: 180 },
  relation: { size: 12, weight: 600, foreground: colour.secondaryText, edge: 3, widest: 140 },
};

interface Shape {
  lines: string[];
  /** In points, at the font size of the style. */
  width: number;
  height: number;
}

/** Position of a text in the texture, in pixels. */
export interface Slot {
  x: number;
  y: number;
  /**
   * Width and height don't include the gap of `EDGE`.
   */
  width: number;
  height: number;
  half: number;
}

/**
 * A texture with the drawn texts. Each text is drawn when it is first needed. When one half of the texture is full, the
 * other half is cleared, and texts that are still in use move there.
 */
export class TextAtlas {
  private readonly shapes = new Map<string, Shape>();
  private readonly slots = new Map<string, Slot>();
  private readonly canvas = document.createElement('canvas');
  private readonly pen = this.canvas.getContext('2d', { willReadFrequently: true }) as CanvasRenderingContext2D;
  /**
   * The half that is being filled, 0 or 1.
   */
  private half = 0;
  /**
   * The next free position, with `y` counted from the top of the current half.
   */
  private x = 0;
  private y = 0;
  /**
   * Height of the tallest text in the current row, which decides where the next row starts.
   */
  private row = 0;

  constructor(
    private readonly scale: number,
    private readonly store: (text: HTMLCanvasElement, x: number, y: number, width: number, height: number) => void,
  ) {
    this.canvas.width = Math.ceil(WIDEST * scale);
    this.canvas.height = Math.ceil(HIGHEST * scale);
    // Has to follow the change of size, which resets the pen. From here on, drawing is in points.
    this.pen.scale(scale, scale);
  }

  /** Needed when the font has loaded or the texture was lost. */
  clear(): void {
    // Shapes have to go too, because their widths and line breaks depend on the font.
    this.shapes.clear();
    this.slots.clear();
    this.x = this.y = this.row = this.half = 0;
  }

  measure(text: string, style: Style): Shape {
    const key = style + text;
    const known = this.shapes.get(key);
    if (known) return known;
    const { size, edge, widest } = styles[style];
    this.setPen(style);
    const lines: string[] = [];
    for (const line of text.split('\n')) {
      let written = '';
      for (const word of line.split(' ')) {
        const longer = written ? `${written} ${word}` : word;
        // A word that is too wide by itself still gets its own line, since an empty line is never
        // pushed ahead of it. `cut` shortens it later if needed.
        if (written && this.pen.measureText(longer).width > widest) {
          lines.push(written);
          written = word;
        } else written = longer;
      }
      lines.push(written);
    }
    // Lines wrap at `widest`, but a single long word may be wider. For a name the limit is 270 - 8
    // - 4 = 258.
    const shown = lines.slice(0, MAX_LINES).map((line) => this.cut(line, WIDEST - 2 * edge - EDGE));
    // The mark for left-out lines may make the last one too wide, so it is cut again.
    if (lines.length > MAX_LINES)
      shown[MAX_LINES - 1] = this.cut(`${shown[MAX_LINES - 1]} …`, WIDEST - 2 * edge - EDGE);
    const width = Math.max(...shown.map((line) => this.pen.measureText(line).width)) + 2 * edge;
    // Outlines need `edge` on both sides. A name with two lines has a height of 2 * 21.6 + 8 =
    // 51.2.
    const shape = { lines: shown, width, height: shown.length * size * 1.2 + 2 * edge };
    this.shapes.set(key, shape);
    return shape;
  }

  private cut(line: string, widest: number): string {
    if (this.pen.measureText(line).width <= widest) return line;
    // Spreading splits by code points, so a surrogate pair isn't torn apart. The limit of 60 keeps
    // the loop short, and at least one letter remains.
    const letters = [...line].slice(0, 60);
    while (letters.length > 1 && this.pen.measureText(`${letters.join('')}…`).width > widest) letters.pop();
    return `${letters.join('')}…`;
  }

  private setPen(style: Style): void {
    const { size, weight, foreground } = styles[style];
    this.pen.font = `${weight} ${size}px ${fonts.sans}`;
    this.pen.textAlign = 'center';
    this.pen.textBaseline = 'middle';
    this.pen.lineJoin = 'round';
    this.pen.fillStyle = foreground;
    this.pen.strokeStyle = shade(0.75);
  }

  /** The position of a text, if it was drawn. `fresh` is false when its half will be cleared next. */
  find(text: string, style: Style): { slot?: Slot; fresh: boolean } {
    const slot = this.slots.get(style + text);
    // Without a slot, `fresh` is false too. A slot that isn't fresh still has its text in the
    // texture.
    return { slot, fresh: slot?.half === this.half };
  }

  write(text: string, style: Style): void {
    const { lines, width, height } = this.measure(text, style);
    const { size, edge } = styles[style];
    const wide = Math.ceil(width * this.scale);
    const high = Math.ceil(height * this.scale);
    // May switch halves and delete slots, so `this.half` is read only afterwards, when the slot is
    // stored.
    const place = this.reserve(wide + EDGE, high + EDGE);
    // The canvas still holds the previous text, which would otherwise show up in this one or in
    // its gap.
    this.pen.clearRect(0, 0, this.canvas.width, this.canvas.height);
    this.setPen(style);
    this.pen.lineWidth = edge;
    for (const draw of ['strokeText', 'fillText'] as const)
      for (const [i, line] of lines.entries()) this.pen[draw](line, width / 2, edge + size * 1.2 * (i + 0.5));
    // The next text overwrites the same canvas, so `store` has to take the pixels before then.
    this.store(this.canvas, place.x, place.y, wide + EDGE, high + EDGE);
    // Replaces an older slot of the same text, which is how a text moves to the current half.
    this.slots.set(style + text, { ...place, width: wide, height: high, half: this.half });
  }

  private reserve(width: number, height: number): { x: number; y: number } {
    if (this.x + width > ATLAS_SIZE) {
      this.x = 0;
      this.y += this.row;
      this.row = 0;
    }
    // A text of height 56 at `y` 1000 would end at 1056, past 1024, so the other half is started.
    if (this.y + height > HALF) {
      this.half = 1 - this.half;
      // Only slots in the half that is about to be overwritten are dropped. The other texts stay
      // usable.
      for (const [key, { half }] of this.slots) if (half === this.half) this.slots.delete(key);
      this.x = this.y = this.row = 0;
    }
    const place = { x: this.x, y: this.y + this.half * HALF };
    this.x += width;
    this.row = Math.max(this.row, height);
    return place;
  }
}
