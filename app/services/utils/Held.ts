import { inTurn } from '../../../phone/ports/inTurn.ts';

/** Holds one resource. The newest request wins; late results are disposed of. */
export class Held<Thing extends { dispose(): Promise<unknown> }> {
  current: Thing | undefined;
  private newest = 0;

  /** What is there goes first. False when something else has been asked for meanwhile. */
  replace(make: () => Promise<Thing | undefined>): Promise<boolean> {
    const { current } = this;
    this.current = undefined;
    const turn = ++this.newest;
    return inTurn(this, async () => {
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
  }

  async release(): Promise<void> {
    await this.replace(async () => undefined);
  }
}
