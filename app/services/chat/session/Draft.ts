import { phone } from '../../../../phone/ports/phone.ts';

const SAVE_AFTER_MS = 500;

export interface Unsent {
  text: string;
  /** Address of the picture that belongs to it. */
  image: string | null;
}

/** What the user has typed to a character and not sent yet. */
export class Draft {
  private readonly textKey: string;
  private readonly imageKey: string;
  /** A stored text that the message field doesn't show: it stays behind whatever is typed now. */
  private hidden = '';
  private pending: string | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(characterId: string) {
    this.textKey = `unsent_msg_${characterId}`;
    this.imageKey = `unsent_img_${characterId}`;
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
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush().catch(console.error), SAVE_AFTER_MS);
  }

  async flush(): Promise<void> {
    clearTimeout(this.timer);
    if (this.pending === undefined) return;
    const text = joinTexts(this.pending, this.hidden);
    this.pending = undefined;
    await this.store(text);
  }

  /** The message is stored; `text` is what stands in the field by now. */
  async sent(text: string): Promise<void> {
    this.pending = text;
    await phone.store.remove(this.imageKey);
    await this.flush();
  }

  private store(text: string): Promise<void> {
    return text ? phone.store.set(this.textKey, text) : phone.store.remove(this.textKey);
  }
}

const joinTexts = (first: string, second: string) => [first, second].filter(Boolean).join('\n');
