/** How many characters at the end of `text` could begin the stop string. */
function lengthOfPossibleStart(text: string, stopString: string): number {
  let length = Math.min(text.length, stopString.length - 1);
  while (length > 0 && !stopString.startsWith(text.slice(-length))) length--;
  return Math.max(length, 0);
}

/**
 * Removes the stop string from a reply that arrives in pieces. Text that could be the beginning of the stop string is
 * held back until it is certain.
 */
export class StopStringFilter {
  private text = '';
  private held = '';
  private reported = 0;
  private ended = false;

  constructor(
    public stopString: string,
    private readonly report: (fullText: string, piece: string) => void,
  ) {}

  add(piece: string): void {
    if (this.ended) return;
    const open = this.held + piece;
    const stop = this.stopString ? open.indexOf(this.stopString) : -1;
    this.ended = stop >= 0;
    const sure = this.ended ? stop : open.length - lengthOfPossibleStart(open, this.stopString);
    this.text += open.slice(0, sure);
    this.held = this.ended ? '' : open.slice(sure);
    if (!this.held) this.reportNew();
  }

  /** Ends the reply. An incomplete stop string at its end is dropped. */
  end(): void {
    this.reportNew();
    this.text = '';
    this.held = '';
    this.reported = 0;
    this.ended = false;
  }

  private reportNew(): void {
    const piece = this.text.slice(this.reported);
    this.reported = this.text.length;
    if (piece) this.report(this.text, piece);
  }
}
