const DONE = /^data: ?\[DONE\]/m;
/** Letters outside objects that are kept: half of that mark may have come. */
const LONGEST_MARK = 100;
/** Letters of an object. A server may send one that never ends. */
const LONGEST_OBJECT = 1 << 26;

/**
 * Picks every complete JSON object out of text that arrives in pieces, whatever stands between the objects: a streamed
 * answer and a single one read alike.
 */
export class StreamingJsonParser {
  /** The event that ends a streamed answer has arrived. Some servers keep the connection open behind it. */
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
    // Not through the buffer: reading there would copy all of it with each piece.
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
      this.forget(Math.max(this.buffer.length - LONGEST_MARK, 0));
    }
    if (this.buffer.length > LONGEST_OBJECT) throw new Error('The server sends too much');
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
