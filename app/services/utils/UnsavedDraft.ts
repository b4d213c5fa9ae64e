import { phone } from '../../../phone/ports/phone.ts';
import { ask } from './alerts.ts';
import { DebouncedWriter } from './DebouncedWriter.ts';

type Read<Draft> = (json: string) => Draft | null | Promise<Draft | null>;

/** Stores the user's unsaved changes for the next visit, however this one ends. */
export class UnsavedDraft {
  private readonly writer = new DebouncedWriter();
  /** Settled when the user has decided about the draft of the last visit. */
  private decision: Promise<unknown> = Promise.resolve();

  /** `formerKey`: where an earlier version kept the latest changes, whatever they belong to. */
  constructor(
    private readonly key: string,
    private readonly formerKey?: string,
  ) {}

  /** Returns the draft of the last visit if the user wants to restore it. They aren't asked if `read` returns null. */
  offerToRestore<Draft>(read: Read<Draft>): Promise<Draft | null> {
    const decision = this.askToRestore(read).catch((error) => {
      console.error('The unsaved draft could not be read:', error);
      return null;
    });
    this.decision = decision;
    return decision;
  }

  /** `getDraft` is called when the draft is stored. */
  save(getDraft: () => object): void {
    this.writer.schedule(async () => {
      await this.decision;
      await phone.store.set(this.key, JSON.stringify(getDraft()));
    });
  }

  /** Stores the last change at once, for the end of a visit. */
  flush(): Promise<void> {
    return this.writer.flush();
  }

  /** For when the changes have been saved. */
  async delete(): Promise<void> {
    this.writer.cancel();
    await phone.store.remove(this.key).catch(console.error);
  }

  private async askToRestore<Draft>(read: Read<Draft>): Promise<Draft | null> {
    const draft = await this.find(read);
    if (!draft) return null;
    const pressed = await ask(
      'Saved data found',
      'You have unfinished edit since the last time you were here. Load saved data?',
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Load', autoFocus: true },
      ],
      { cancelable: false },
    );
    if (pressed === 1) return draft;
    await phone.store.remove(this.key);
    return null;
  }

  private async find<Draft>(read: Read<Draft>): Promise<Draft | null> {
    const { key, formerKey } = this;
    const own = await phone.store.get(key);
    const json = own ?? (formerKey ? await phone.store.get(formerKey) : null);
    const draft = json === null ? null : await read(json);
    if (!draft || own !== null || !formerKey) return draft;
    await phone.store.set(key, json ?? '');
    await phone.store.remove(formerKey);
    return draft;
  }
}
