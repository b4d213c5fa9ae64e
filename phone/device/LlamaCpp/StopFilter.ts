/** Passes on a growing text until the stop string appears. Removes the stop string. */
export class StopFilter {
  /** Text that may be the beginning of the stop string. */
  private held = '';
  private isOver = false;

  constructor(private readonly stopString: string) {}

  add(piece: string): string {
    if (this.isOver) return '';
    const text = this.held + piece;
    const stop = this.stopString ? text.indexOf(this.stopString) : -1;
    this.isOver = stop >= 0;
    const sure = this.isOver ? stop : text.length - this.overlap(text);
    this.held = this.isOver ? '' : text.slice(sure);
    return text.slice(0, sure);
  }

  /** Returns the text that was held back, because nothing follows. */
  end(): string {
    const rest = this.held;
    this.held = '';
    return rest;
  }

  private overlap(text: string): number {
    for (let length = Math.min(text.length, this.stopString.length - 1); length > 0; length--) {
      if (this.stopString.startsWith(text.slice(-length))) return length;
    }
    return 0;
  }
}
