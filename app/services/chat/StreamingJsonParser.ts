const DONE = /^data: ?\[DONE\]/m;
/** Characters outside objects that are kept, because the end mark may arrive in parts. */
const MAX_MARK_LENGTH = 100;
/** Characters of an object. A faulty server may send one without an end. */
const MAX_OBJECT_LENGTH = 1 << 26;

/** Finds all complete JSON objects in a text that arrives in pieces. Other text between the objects is ignored. */
export class StreamingJsonParser {
  /** The end mark has arrived. Some servers keep the connection open after it. */
  isDone = false;
  private buffer = '';
  private depth = 0;
  private start = 0;
  private inString = false;
  private escaped = false;

  process(text: string): unknown[] {
    const before = this.buffer.length;
    this.buffer += text;
    const objects: unknown[] = [];
    let consumed = 0;
    // Reads the new text: indexing the joined buffer would copy all of it for each piece.
    for (let at = 0; at < text.length; at++) {
      const character = text[at];
      if (this.inString) {
        if (this.escaped) this.escaped = false;
        else if (character === '\\') this.escaped = true;
        else if (character === '"') this.inString = false;
      } else if (character === '"') {
        this.inString = this.depth > 0;
      } else if (character === '{') {
        if (this.depth++ === 0) this.start = before + at;
      } else if (character === '}' && this.depth > 0 && --this.depth === 0) {
        consumed = before + at + 1;
        parseInto(objects, this.buffer.slice(this.start, consumed));
      }
    }
    if (this.depth > 0) this.forget(this.start);
    else {
      this.forget(consumed);
      this.isDone ||= DONE.test(this.buffer);
      this.forget(Math.max(this.buffer.length - MAX_MARK_LENGTH, 0));
    }
    if (this.buffer.length > MAX_OBJECT_LENGTH) throw new Error('The server sends too much');
    return objects;
  }

  reset(): void {
    this.isDone = false;
    this.buffer = '';
    this.depth = 0;
    this.inString = false;
    this.escaped = false;
  }

  getBuffer(): string {
    return this.buffer;
  }

  private forget(length: number): void {
    this.buffer = this.buffer.slice(length);
    this.start -= length;
  }
}

function parseInto(objects: unknown[], text: string): void {
  try {
    objects.push(JSON.parse(text));
  } catch (error) {
    console.warn('Failed to parse JSON object:', error);
  }
}
