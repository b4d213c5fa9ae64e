import { phone } from '../../../phone/ports/phone.ts';
import { ask } from './alerts.ts';
import { DebouncedWriter } from './DebouncedWriter.ts';

/** Of a draft about adult characters while these are hidden: it is put aside, and offered when they are shown again. */
export const HIDDEN = Symbol('hidden');

type Found<Draft> = Draft | typeof HIDDEN | null;
type Read<Draft> = (json: string) => Found<Draft> | Promise<Found<Draft>>;

/** Stores the user's unsaved changes for the next visit, however this one ends. */
export class UnsavedDraft {
  private readonly writer = new DebouncedWriter();
  /** Settled when the user has decided about the draft of the last visit. */
  private decision: Promise<unknown> = Promise.resolve();

  /** `otherKey`: where an earlier version kept the latest changes, or where hidden drafts are put aside. */
  constructor(
    private readonly key: string,
    private readonly otherKey?: string,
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
    const { key, otherKey } = this;
    const own = await phone.store.get(key);
    const json = own ?? (otherKey ? await phone.store.get(otherKey) : null);
    if (json === null) return null;
    const move = async (from: string, to: string) => {
      await phone.store.set(to, json);
      await phone.store.remove(from);
    };
    const found = await read(json);
    if (found === HIDDEN) {
      if (own !== null && otherKey) await move(key, otherKey);
      return null;
    }
    if (found && own === null && otherKey) await move(otherKey, key);
    return found;
  }
}
