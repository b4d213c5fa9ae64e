import { phone } from '../../../../phone/ports/phone.ts';

const SAVE_AFTER_MS = 500;

export interface Unsent {
  text: string;
  /** Address of the picture that belongs to it. */
  image: string | null;
}

export interface AttachedFile {
  name: string | null;
  uri: string;
}

export const DRAFT_IMAGE = 'unsent_img_';
export const SENT_FILE = 'sent_file_';

/** Where text and picture are stored, and the document that went with the newest message. */
export const draftKeys = (characterId: string): [text: string, image: string, file: string] => [
  `unsent_msg_${characterId}`,
  DRAFT_IMAGE + characterId,
  SENT_FILE + characterId,
];

/** What the user has typed to a character and not sent yet. */
export class Draft {
  private readonly textKey: string;
  private readonly imageKey: string;
  private readonly fileKey: string;
  /** A stored text that the message field doesn't show: it stays behind whatever is typed now. */
  private hidden = '';
  /** Not stored yet. */
  private pending: string | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(characterId: string) {
    [this.textKey, this.imageKey, this.fileKey] = draftKeys(characterId);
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

  /** In case nobody answers the message: its row says nothing of a document. */
  async keepFile(messageId: number, file: AttachedFile): Promise<void> {
    await phone.store.set(this.fileKey, JSON.stringify({ messageId, file }));
  }

  async fileOf(messageId: number): Promise<AttachedFile | null> {
    const kept = JSON.parse((await phone.store.get(this.fileKey)) ?? 'null');
    return kept?.messageId === messageId ? kept.file : null;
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

  /** The message is stored; `left` is what stands in the field by now. */
  async sent(_message: Unsent, left: string): Promise<void> {
    this.pending = left;
    await this.flush();
    await phone.store.remove(this.imageKey);
  }

  protected async forget(): Promise<void> {
    await Promise.all([phone.store.remove(this.textKey), phone.store.remove(this.imageKey)]);
  }

  private flushLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush(), SAVE_AFTER_MS);
  }

  private store(text: string): Promise<void> {
    return text ? phone.store.set(this.textKey, text) : phone.store.remove(this.textKey);
  }
}

/** Another chat's, shown here too: it stays as it is until it is sent. */
export class BorrowedDraft extends Draft {
  override change(): void {}

  /** Only the message field has what is taken back. */
  override async putInFront(taken: Unsent): Promise<Unsent> {
    return taken;
  }

  override async sent(message: Unsent): Promise<void> {
    const { text, image } = await this.read();
    if (message.text.includes(text.trim()) && (!image || image === message.image)) await this.forget();
  }
}

export const joinTexts = (first: string, second: string) => [first, second].filter(Boolean).join('\n');
