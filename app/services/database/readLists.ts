const [QUOTE, BACKSLASH, COMMA] = codes('"\\,');
const [OPEN_LIST, CLOSE_LIST, OPEN_OBJECT, CLOSE_OBJECT] = codes('[]{}');

/** Some entries of a list; undefined if the value isn't a list. */
export type ListPart = [name: string, entries: unknown[] | undefined];

/**
 * Parses a JSON object of lists from pieces of its text, which may be longer than the longest string. Yields each list in
 * one or more parts.
 */
export async function* readLists(pieces: AsyncIterable<string> | Iterable<string>): AsyncGenerator<ListPart> {
  const reader = new ListReader();
  for await (const piece of pieces) yield* reader.read(piece);
  reader.end();
}

class ListReader {
  /** Not parsed yet. */
  private text = '';
  private at = 0;
  private isQuoted = false;
  /** How many lists and objects are open. */
  private depth = 0;
  private isOver = false;
  private list: { name: string; entries: unknown[]; isEmpty: boolean } | undefined;

  *read(piece: string): Generator<ListPart> {
    this.text += piece;
    for (; this.at < this.text.length; this.at++) {
      const code = this.text.charCodeAt(this.at);
      if (this.isQuoted) {
        if (code === BACKSLASH) this.at++;
        else if (code === QUOTE) this.isQuoted = false;
      } else if (code === QUOTE) this.isQuoted = true;
      else if (code === COMMA) yield* this.separate();
      else if (code === OPEN_LIST || code === OPEN_OBJECT) this.open(code);
      else if (code === CLOSE_LIST || code === CLOSE_OBJECT) yield* this.close(code);
    }
    if (this.list?.entries.length) yield this.takeEntries(this.list);
  }

  end(): void {
    if (!this.isOver || this.text.trim()) throw new Error('Its JSON text is damaged.');
  }

  private open(code: number): void {
    this.depth++;
    if (this.depth === 1) {
      if (code !== OPEN_OBJECT || this.isOver || this.take()) throw new Error('Its JSON text holds no lists.');
    } else if (this.depth === 2 && code === OPEN_LIST) {
      const [name = ''] = Object.keys(JSON.parse(`{${this.take()}0}`));
      this.list = { name, entries: [], isEmpty: true };
    }
  }

  private *close(code: number): Generator<ListPart> {
    const { list, depth } = this;
    if (depth === 2 && list) {
      if (code !== CLOSE_LIST) throw new Error('Its JSON text is damaged.');
      const last = this.take();
      if (last || !list.isEmpty) list.entries.push(JSON.parse(last));
      yield this.takeEntries(list);
      this.list = undefined;
    } else if (depth === 1) {
      yield* this.separate();
      this.isOver = true;
    }
    this.depth--;
  }

  /** Called at the end of a list's entry or of an object's member. */
  private *separate(): Generator<ListPart> {
    if (this.list && this.depth === 2) {
      this.list.entries.push(JSON.parse(this.take()));
      this.list.isEmpty = false;
    } else if (this.depth === 1) {
      // Empty after a list, which has been taken already.
      const member = this.take();
      if (member) for (const name of Object.keys(JSON.parse(`{${member}}`))) yield [name, undefined];
    }
  }

  private takeEntries(list: { name: string; entries: unknown[] }): ListPart {
    const { name, entries } = list;
    list.entries = [];
    return [name, entries];
  }

  /** Removes and returns the text before the current character, which is skipped. */
  private take(): string {
    const taken = this.text.slice(0, this.at).trim();
    this.text = this.text.slice(this.at + 1);
    this.at = -1;
    return taken;
  }
}

function codes(characters: string): number[] {
  return [...characters].map((character) => character.charCodeAt(0));
}
