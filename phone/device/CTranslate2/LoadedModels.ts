/** Writes one text for another. */
export interface Writer {
  write(text: string): Promise<string>;
  release(): Promise<void>;
}

interface Loaded {
  writer: Promise<Writer>;
  /** Settles when the calls made so far are through: a model works on one text at a time. */
  last: Promise<unknown>;
}

/** The models in use, by their folders. */
export class LoadedModels {
  private readonly models = new Map<string, Loaded>();

  async write(folder: string, text: string, open: (folder: string) => Promise<Writer>): Promise<string> {
    const loaded = this.models.get(folder) ?? this.load(folder, open);
    const result = loaded.last.then(async () => (await loaded.writer).write(text));
    loaded.last = result.catch(() => {});
    return result;
  }

  /** Lets running calls end first. */
  async release(folder: string): Promise<void> {
    const loaded = this.models.get(folder);
    this.models.delete(folder);
    await loaded?.last;
    const writer = await loaded?.writer.catch(() => undefined);
    await writer?.release();
  }

  private load(folder: string, open: (folder: string) => Promise<Writer>): Loaded {
    const writer = open(folder);
    // One that can't be loaded is tried again at the next call.
    const last = writer.catch(() => {
      if (this.models.get(folder)?.writer === writer) this.models.delete(folder);
    });
    const loaded = { writer, last };
    this.models.set(folder, loaded);
    return loaded;
  }
}
