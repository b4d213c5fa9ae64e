import type { OnnxModel } from '../../utils/OnnxModel.ts';

/** Keeps the model for the next chat, which is often opened right after the last one. */
const UNLOAD_DELAY_MS = 30_000;

interface Loaded {
  /** Version of the file. The model is reloaded when it changes. */
  version: string;
  model: Promise<OnnxModel>;
  users: number;
  leaving?: ReturnType<typeof setTimeout>;
}

export interface TakenModel {
  model: OnnxModel;
  /** Call it exactly once. */
  release(): void;
}

/** Shares one loaded model among its users, and unloads it some time after the last one has released it. */
export class SharedModel {
  private newest: Loaded | undefined;

  constructor(private readonly open: () => Promise<OnnxModel>) {}

  async take(version: string): Promise<TakenModel> {
    if (this.newest?.version !== version) this.newest = { version, model: this.open(), users: 0 };
    const loaded = this.newest;
    clearTimeout(loaded.leaving);
    loaded.users++;
    try {
      return { model: await loaded.model, release: () => this.release(loaded) };
    } catch (error) {
      // The next call tries again.
      this.forget(loaded);
      throw error;
    }
  }

  private release(loaded: Loaded): void {
    loaded.users--;
    if (loaded.users > 0) return;
    loaded.leaving = setTimeout(async () => {
      this.forget(loaded);
      await (await loaded.model).release().catch(console.warn);
    }, UNLOAD_DELAY_MS);
  }

  private forget(loaded: Loaded): void {
    if (this.newest === loaded) this.newest = undefined;
  }
}
