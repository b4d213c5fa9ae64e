import { inTurn } from '../../ports/inTurn.ts';

/** Writes one text for another. */
export interface Writer {
  write(text: string): Promise<string>;
  release(): Promise<void>;
}

/** The models in use, by their folders. */
export class LoadedModels {
  private readonly models = new Map<string, Promise<Writer>>();

  async write(folder: string, text: string, open: (folder: string) => Promise<Writer>): Promise<string> {
    const writer = this.models.get(folder) ?? this.load(folder, open);
    // A model works on one text at a time.
    return inTurn(writer, async () => (await writer).write(text));
  }

  /** Lets running calls end first. */
  async release(folder: string): Promise<void> {
    const writer = this.models.get(folder);
    if (!writer) return;
    this.models.delete(folder);
    await inTurn(writer, async () => (await writer.catch(() => undefined))?.release());
  }

  private load(folder: string, open: (folder: string) => Promise<Writer>): Promise<Writer> {
    const writer = open(folder);
    // One that can't be loaded is tried again at the next call.
    writer.catch(() => {
      if (this.models.get(folder) === writer) this.models.delete(folder);
    });
    this.models.set(folder, writer);
    return writer;
  }
}
