import { inTurn } from '../../../phone/ports/inTurn.ts';

/** Holds one resource. The latest request wins; late results are disposed of. */
export class LatestResource<Resource extends { dispose(): Promise<unknown> }> {
  current: Resource | undefined;
  private newestRequest = 0;

  /** Disposes of the current resource before `make` is called. Returns false if there is a newer request. */
  replace(make: () => Promise<Resource | undefined>): Promise<boolean> {
    const { current } = this;
    this.current = undefined;
    const request = ++this.newestRequest;
    return inTurn(this, async () => {
      await current?.dispose();
      if (request !== this.newestRequest) return false;
      const resource = await make().catch((error) => {
        if (request === this.newestRequest) throw error;
        return undefined;
      });
      if (request === this.newestRequest) this.current = resource;
      else await resource?.dispose();
      return request === this.newestRequest;
    });
  }

  async release(): Promise<void> {
    await this.replace(async () => undefined);
  }
}
