import { phone } from '../../../phone/ports/phone.ts';
import { LateWriter } from './LateWriter.ts';

type Read<Work> = (json: string) => Work | null | Promise<Work | null>;

/** What the user has written and not saved. It waits for the next visit, however this one ends. */
export class UnfinishedWork {
  private readonly writer = new LateWriter();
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
    this.writer.later(async () => {
      await this.offered;
      await phone.store.set(this.key, JSON.stringify(work()));
    });
  }

  /** At the end of a visit: nothing waits any longer. */
  flush(): Promise<void> {
    return this.writer.flush();
  }

  /** It is saved where it belongs. */
  async forget(): Promise<void> {
    this.writer.drop();
    await phone.store.remove(this.key).catch(console.error);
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
