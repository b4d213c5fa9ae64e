import { phone } from '../../../../phone/ports/phone.ts';

const SAVE_AFTER_MS = 500;

export interface Unsent {
  text: string;
  /** Address of the picture that belongs to it. */
  image: string | null;
}

export const DRAFT_IMAGE = 'unsent_img_';

/** Where text and picture are stored. */
export const draftKeys = (characterId: string): [text: string, image: string] => [
  `unsent_msg_${characterId}`,
  DRAFT_IMAGE + characterId,
];

/** What the user has typed to a character and not sent yet. */
export class Draft {
  private readonly textKey: string;
  private readonly imageKey: string;
  /** A stored text that the message field doesn't show: it stays behind whatever is typed now. */
  private hidden = '';
  /** Not stored yet. */
  private pending: string | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(characterId: string) {
    [this.textKey, this.imageKey] = draftKeys(characterId);
  }

  async read(): Promise<Unsent> {
    const stored = await phone.store.getMany([this.textKey, this.imageKey]);
    return { text: stored[this.textKey] ?? '', image: stored[this.imageKey] ?? null };
  }

  /** Puts an unanswered message in front of what is there, and gives both. */
  async putInFront({ text, image }: Unsent, { text: later, image: laterImage }: Unsent): Promise<Unsent> {
    const isThere = later === text || later.startsWith(`${text}\n`);
    const both = { text: isThere ? later : joinTexts(text, later), image: image ?? laterImage };
    await this.store(both.text);
    if (both.image) await phone.store.set(this.imageKey, both.image);
    return both;
  }

  /** The message field opens with another text. */
  hide(text: string): void {
    this.hidden = text;
  }

  change(text: string): void {
    this.pending = text;
    this.flushLater();
  }

  /** Never fails: what can't be stored is tried again, also when the chat has closed meanwhile. */
  async flush(): Promise<void> {
    clearTimeout(this.timer);
    const { pending } = this;
    if (pending === undefined) return;
    this.pending = undefined;
    try {
      await this.store(joinTexts(pending, this.hidden));
    } catch (error) {
      console.warn('What was typed could not be saved yet:', error);
      this.pending ??= pending;
      this.flushLater();
    }
  }

  /** The message is stored; `text` is what stands in the field by now. */
  async sent(text: string): Promise<void> {
    this.pending = text;
    await this.flush();
    await phone.store.remove(this.imageKey);
  }

  private flushLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush(), SAVE_AFTER_MS);
  }

  private store(text: string): Promise<void> {
    return text ? phone.store.set(this.textKey, text) : phone.store.remove(this.textKey);
  }
}

const joinTexts = (first: string, second: string) => [first, second].filter(Boolean).join('\n');
