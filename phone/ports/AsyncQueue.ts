/** A queue that is filled by one side and read as an async iterable by the other. Each item is read once. */
export class AsyncQueue<Item> implements AsyncIterable<Item> {
  private readonly waiting: Item[] = [];
  private finished = false;
  private failure: string | undefined;
  private wake = () => {};

  push(item: Item): void {
    this.waiting.push(item);
    this.wake();
  }

  finish(failure?: string): void {
    this.finished = true;
    this.failure = failure;
    this.wake();
  }

  async *[Symbol.asyncIterator](): AsyncGenerator<Item> {
    while (true) {
      while (this.waiting.length) yield this.waiting.shift() as Item;
      if (this.failure !== undefined) throw new Error(this.failure);
      if (this.finished) return;
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
  }
}
