/** Pieces that one side pushes and the other reads once, each when it is there. */
export class Pieces<Piece> implements AsyncIterable<Piece> {
  private readonly waiting: Piece[] = [];
  private finished = false;
  private failure: string | undefined;
  private wake = () => {};

  push(piece: Piece): void {
    this.waiting.push(piece);
    this.wake();
  }

  finish(failure?: string): void {
    this.finished = true;
    this.failure = failure;
    this.wake();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<Piece> {
    while (true) {
      while (this.waiting.length) yield this.waiting.shift() as Piece;
      if (this.failure !== undefined) throw new Error(this.failure);
      if (this.finished) return;
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }
}
