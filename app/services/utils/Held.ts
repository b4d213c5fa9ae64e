/** The place of one thing that has to be released. Whoever asks last gets his; what comes too late goes at once. */
export class Held<Thing extends { dispose(): Promise<unknown> }> {
  current: Thing | undefined;
  private newest = 0;
  private last: Promise<unknown> = Promise.resolve();

  /** What is there goes first. False when something else has been asked for meanwhile. */
  replace(make: () => Promise<Thing | undefined>): Promise<boolean> {
    const { current } = this;
    this.current = undefined;
    const turn = ++this.newest;
    const made = this.last.then(async () => {
      await current?.dispose();
      if (turn !== this.newest) return false;
      const thing = await make().catch((error) => {
        if (turn === this.newest) throw error;
        return undefined;
      });
      if (turn === this.newest) this.current = thing;
      else await thing?.dispose();
      return turn === this.newest;
    });
    this.last = made.catch(() => {});
    return made;
  }

  async release(): Promise<void> {
    await this.replace(async () => undefined);
  }
}
