import type { OnnxModel } from '../../utils/OnnxModel.ts';

/** The next chat is often opened right after the last one was closed. */
const KEPT_MS = 30_000;

interface Loaded {
  /** Of the file. Another one in its place is loaded anew. */
  version: string;
  model: Promise<OnnxModel>;
  users: number;
  leaving?: ReturnType<typeof setTimeout>;
}

export interface TakenModel {
  model: OnnxModel;
  /** Once. */
  giveBack(): void;
}

/** One loaded model for all who use it at the same time. It is released some time after the last one has left. */
export class SharedModel {
  private newest: Loaded | undefined;

  constructor(private readonly open: () => Promise<OnnxModel>) {}

  async take(version: string): Promise<TakenModel> {
    if (this.newest?.version !== version) this.newest = { version, model: this.open(), users: 0 };
    const loaded = this.newest;
    clearTimeout(loaded.leaving);
    loaded.users++;
    try {
      return { model: await loaded.model, giveBack: () => this.giveBack(loaded) };
    } catch (error) {
      // Whoever comes next tries again.
      this.forget(loaded);
      throw error;
    }
  }

  private giveBack(loaded: Loaded): void {
    loaded.users--;
    if (loaded.users > 0) return;
    loaded.leaving = setTimeout(async () => {
      this.forget(loaded);
      await (await loaded.model).release().catch(console.warn);
    }, KEPT_MS);
  }

  private forget(loaded: Loaded): void {
    if (this.newest === loaded) this.newest = undefined;
  }
}
