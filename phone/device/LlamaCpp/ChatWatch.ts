/** The user often comes back at once, or goes on to the next chat. */
const REST_MS = 5_000;

/** The chat loops that are loaded: background work keeps out of their way. */
export class ChatWatch {
  private readonly open = new Set<Promise<unknown>>();
  private nextOpens = new AbortController();

  add(loop: Promise<unknown>): void {
    const rest = () => new Promise((resolve) => setTimeout(resolve, REST_MS).unref());
    const over: Promise<unknown> = loop.then(rest, rest).then(() => this.open.delete(over));
    this.open.add(over);
    this.nextOpens.abort();
    this.nextOpens = new AbortController();
  }

  /** Waits until there is none, or `signal` calls it off. The signal that it gives tells of the next one. */
  async none(signal: AbortSignal): Promise<AbortSignal> {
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
