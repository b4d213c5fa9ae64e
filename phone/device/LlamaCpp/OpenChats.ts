/** A closed chat still counts as open for this time, because the user often opens another one at once. */
const REST_MS = 5_000;

/** Tracks the loaded chats. Background work waits until there are none. */
export class OpenChats {
  private readonly open = new Set<Promise<unknown>>();
  private nextOpens = new AbortController();

  add(loop: Promise<unknown>): void {
    const rest = () => new Promise((resolve) => setTimeout(resolve, REST_MS).unref());
    const over: Promise<unknown> = loop.then(rest, rest).then(() => this.open.delete(over));
    this.open.add(over);
    this.nextOpens.abort();
    this.nextOpens = new AbortController();
  }

  /** Waits until no chat is open or `signal` aborts. The returned signal aborts when the next chat opens. */
  async waitForNone(signal: AbortSignal): Promise<AbortSignal> {
    while (this.open.size > 0 && !signal.aborted) {
      await new Promise<void>((resolve) => {
        const goOn = () => {
          signal.removeEventListener('abort', goOn);
          resolve();
        };
        signal.addEventListener('abort', goOn);
        Promise.all(this.open).then(goOn);
      });
    }
    return this.nextOpens.signal;
  }
}
