import { phone } from '../../../../phone/ports/phone.ts';
import { discardPicked } from '../../utils/pickedImages.ts';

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

/** `owner`: a chat, a character or a scene. */
export const draftKeysOf = (owner: string) => ({
  text: `unsent_msg_${owner}`,
  image: DRAFT_IMAGE + owner,
  /** Marks of texts in it that came from outside: see `ownWords`. */
  marks: `unsent_marks_${owner}`,
  /** In a scene: who is to say the text. */
  speaker: `unsent_speaker_${owner}`,
  /** The document that was sent with the newest message. */
  file: SENT_FILE + owner,
  /** What tools have done for the newest message. */
  doneTools: `done_tools_${owner}`,
});

export const draftKeys = (owner: string): string[] => Object.values(draftKeysOf(owner));

/** Owner of what is typed to the assistant over other screens. */
export const ASSISTANT_DRAFT = 'assistant';

/** For chats and characters that are deleted. */
export async function deleteDrafts(...owners: string[]): Promise<void> {
  for (const key of owners.flatMap(draftKeys)) await phone.store.remove(key);
}

/** What the user has typed in a chat and not sent yet. */
export class Draft {
  private owner: string;
  /** The stored text, when the message field was opened with another one. It is kept behind what is typed. */
  private hidden = '';
  private marks = '';
  private speakerId: string | null = null;
  /** Not stored yet. */
  private pending: string | undefined;
  /** The stored text is known. What is typed earlier waits, or it would replace that text. */
  private isOpen = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  /**
   * No list leads back to a chat without messages: its text is kept for the next chat, under `shared`. From its first
   * message on a chat has its own draft, under `own`.
   */
  constructor(
    private readonly shared: string,
    private readonly own = shared,
  ) {
    this.owner = shared;
  }

  /** Must be called first. Only `change` may come earlier. */
  async open(hasMessages: boolean): Promise<Unsent> {
    this.owner = hasMessages ? this.own : this.shared;
    this.marks = (await phone.store.get(this.keys.marks)) ?? '';
    this.speakerId = await phone.store.get(this.keys.speaker);
    const unsent = await this.read();
    this.isOpen = true;
    if (this.pending !== undefined) this.flushLater();
    return unsent;
  }

  /** In a scene: who is to say the text. */
  get speaker(): string | null {
    return this.speakerId;
  }

  keepSpeaker(speakerId: string, text: string): void {
    this.speakerId = speakerId;
    this.change(text);
  }

  /** Adds marks of texts from outside that it may contain. Returns all of its marks. */
  keepMarks(...marks: unknown[]): string {
    const all = [this.marks, ...marks].flatMap((some) => (typeof some === 'string' ? some.split('\n') : []));
    this.marks = [...new Set(all.filter(Boolean))].join('\n');
    return this.marks;
  }

  async read(): Promise<Unsent> {
    const { text, image } = this.keys;
    const stored = await phone.store.getMany([text, image]);
    return { text: stored[text] ?? '', image: stored[image] ?? null };
  }

  /** Stores an unanswered message in front of the later text, and returns both. */
  async putInFront({ text, image }: Unsent, { text: later, image: laterImage }: Unsent): Promise<Unsent> {
    const isStored = later === text || later.startsWith(`${text}\n`);
    const both = { text: isStored ? later : joinTexts(text, later), image: image ?? laterImage };
    await this.store(both.text);
    if (both.image) await phone.store.set(this.keys.image, both.image);
    return both;
  }

  /** The row of a message doesn't name its document, which is needed again when the message comes back unanswered. */
  async keepFile(messageId: number, file: AttachedFile | null): Promise<void> {
    const key = draftKeysOf(this.own).file;
    const before = await this.keptFile();
    if (file) await phone.store.set(key, JSON.stringify({ messageId, file }));
    else if (before) await phone.store.remove(key);
    if (before && before.file.uri !== file?.uri) await discardPicked(before.file.uri);
  }

  async fileOf(messageId: number): Promise<AttachedFile | null> {
    const kept = await this.keptFile();
    return kept?.messageId === messageId ? kept.file : null;
  }

  /** The message field was opened with another text than this one. */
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
    if (pending === undefined || !this.isOpen) return;
    this.pending = undefined;
    try {
      await this.store(joinTexts(pending, this.hidden));
    } catch (error) {
      console.warn('What was typed could not be saved yet:', error);
      this.pending ??= pending;
      this.flushLater();
    }
  }

  /** The message is stored. `left`: what the field contains by now. */
  async sent(left: string): Promise<void> {
    await this.moveToChat(left);
    await this.removeImage();
  }

  /** The chat has messages from now on: its text and picture are no longer kept for the next chat. */
  async moveToChat(text: string): Promise<void> {
    const { shared, own, owner } = this;
    if (owner === shared && own !== shared) {
      // The hidden text stays there.
      this.change('');
      await this.flush();
      const { image } = await this.read();
      if (image) await phone.store.set(draftKeysOf(own).image, image);
      await this.removeImage();
      this.owner = own;
      this.hidden = '';
    }
    this.change(text);
    await this.flush();
  }

  /** The chat has no messages any more: its text is kept for the next chat. */
  async moveBack(unsent: Unsent): Promise<Unsent> {
    const { shared, own } = this;
    clearTimeout(this.timer);
    this.pending = undefined;
    if (own !== shared) await deleteDrafts(own);
    this.owner = shared;
    return this.putInFront(unsent, await this.read());
  }

  removeImage(): Promise<void> {
    return phone.store.remove(this.keys.image);
  }

  private async keptFile(): Promise<{ messageId: number; file: AttachedFile } | null> {
    return JSON.parse((await phone.store.get(draftKeysOf(this.own).file)) ?? 'null');
  }

  private get keys() {
    return draftKeysOf(this.owner);
  }

  private flushLater(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(() => this.flush(), SAVE_AFTER_MS);
  }

  private async store(text: string): Promise<void> {
    const { keys, marks, speakerId } = this;
    if (text) {
      const about = { ...(marks && { [keys.marks]: marks }), ...(speakerId && { [keys.speaker]: speakerId }) };
      return phone.store.setMany({ [keys.text]: text, ...about });
    }
    for (const key of [keys.text, keys.marks, keys.speaker]) await phone.store.remove(key);
  }
}

export const joinTexts = (first: string, second: string) => [first, second].filter(Boolean).join('\n');
