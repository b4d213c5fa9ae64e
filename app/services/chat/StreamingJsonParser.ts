/**
 * Picks every complete JSON object out of text that arrives in pieces, whatever stands between the objects: a streamed
 * answer and a single one read alike.
 */
export class StreamingJsonParser {
  private buffer = '';
  /** Where the next call goes on reading. */
  private position = 0;
  private depth = 0;
  private start = 0;
  private inString = false;
  private escaped = false;

  process(text: string): unknown[] {
    this.buffer += text;
    const objects: unknown[] = [];
    let consumed = 0;
    for (; this.position < this.buffer.length; this.position++) {
      const character = this.buffer[this.position];
      if (this.inString) {
        if (this.escaped) this.escaped = false;
        else if (character === '\\') this.escaped = true;
        else if (character === '"') this.inString = false;
      } else if (character === '"') {
        this.inString = this.depth > 0;
      } else if (character === '{') {
        if (this.depth++ === 0) this.start = this.position;
      } else if (character === '}' && this.depth > 0 && --this.depth === 0) {
        consumed = this.position + 1;
        parseInto(objects, this.buffer.slice(this.start, consumed));
      }
    }
    this.forget(this.depth > 0 ? this.start : consumed);
    return objects;
  }

  /** The event that ends a streamed answer has arrived. Some servers keep the connection open behind it. */
  get isDone(): boolean {
    return this.depth === 0 && /^data: ?\[DONE\]/m.test(this.buffer);
  }

  reset(): void {
    this.buffer = '';
    this.position = 0;
    this.depth = 0;
    this.inString = false;
    this.escaped = false;
  }

  getBuffer(): string {
    return this.buffer;
  }

  private forget(length: number): void {
    this.buffer = this.buffer.slice(length);
    this.position -= length;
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
