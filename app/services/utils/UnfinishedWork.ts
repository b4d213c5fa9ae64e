import { phone } from '../../../phone/ports/phone.ts';

const SAVE_AFTER_MS = 500;

type Read<Work> = (json: string) => Work | null | Promise<Work | null>;

/** What the user has written and not saved. It waits for the next visit, however this one ends. */
export class UnfinishedWork {
  private pending: (() => object) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopListening: (() => void) | undefined;
  /** Settled once the user has chosen what becomes of the last visit's work. */
  private offered: Promise<unknown> = Promise.resolve();

  constructor(private readonly key: string) {}

  /** The last visit's work, if the user wants it back. `read` gives null for what isn't worth a question. */
  offer<Work>(read: Read<Work>): Promise<Work | null> {
    const offer = this.ask(read).catch((error) => {
      console.error('The unfinished work was not read:', error);
      return null;
    });
    this.offered = offer;
    return offer;
  }

  /** `work` gives what there is when it is stored. */
  keep(work: () => object): void {
    this.pending = work;
    clearTimeout(this.timer);
    this.timer = setTimeout(() => void this.flush(), SAVE_AFTER_MS);
    // The page may be gone without another word.
    this.stopListening ??= phone.appState.on('change', (state) => {
      if (state === 'background') void this.flush();
    });
  }

  /** At the end of a visit: nothing waits any longer. */
  async flush(): Promise<void> {
    const work = this.take();
    if (!work) return;
    await this.offered;
    await phone.store.set(this.key, JSON.stringify(work())).catch(console.error);
  }

  /** It is saved where it belongs. */
  async forget(): Promise<void> {
    this.take();
    await phone.store.remove(this.key).catch(console.error);
  }

  private take(): (() => object) | undefined {
    const { pending } = this;
    this.pending = undefined;
    clearTimeout(this.timer);
    this.stopListening?.();
    this.stopListening = undefined;
    return pending;
  }

  private async ask<Work>(read: Read<Work>): Promise<Work | null> {
    const json = await phone.store.get(this.key);
    const work = json === null ? null : await read(json);
    if (!work) return null;
    const pressed = await phone.alerts.show(
      'Saved data found',
      'You have unfinished edit since the last time you were here. Load saved data?',
      [{ text: 'Cancel', style: 'cancel' }, { text: 'Load' }],
      { cancelable: false },
    );
    if (pressed === 1) return work;
    await phone.store.remove(this.key);
    return null;
  }
}
