import { inTurn } from '../../ports/inTurn.ts';

/** A model that writes a text based on another one. */
export interface Writer {
  write(text: string): Promise<string>;
  release(): Promise<void>;
}

/** The loaded models, by folder. */
export class LoadedModels {
  private readonly models = new Map<string, Promise<Writer>>();

  async write(folder: string, text: string, open: (folder: string) => Promise<Writer>): Promise<string> {
    const writer = this.models.get(folder) ?? this.load(folder, open);
    // A model handles one text at a time.
    return inTurn(writer, async () => (await writer).write(text));
  }

  /** Waits for running calls, then frees the model. */
  async release(folder: string): Promise<void> {
    const writer = this.models.get(folder);
    if (!writer) return;
    this.models.delete(folder);
    await inTurn(writer, async () => (await writer.catch(() => undefined))?.release());
  }

  private load(folder: string, open: (folder: string) => Promise<Writer>): Promise<Writer> {
    const writer = open(folder);
    // If loading fails, the next call tries again.
    writer.catch(() => {
      if (this.models.get(folder) === writer) this.models.delete(folder);
    });
    this.models.set(folder, writer);
    return writer;
  }
}
