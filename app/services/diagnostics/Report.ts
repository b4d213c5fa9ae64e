import { createStore } from 'zustand/vanilla';

/** A text that grows line by line. A line that ends in "..." is completed later. */
export class Report {
  readonly store = createStore<{ text: string }>(() => ({ text: '' }));

  add(...lines: string[]): void {
    this.change((text) => text + lines.map((line) => `${line}\n`).join(''));
  }

  complete(pending: string, outcome: string): void {
    this.change((text) => text.replace(pending, () => pending + outcome));
  }

  /** Replaces the line that begins with `start`. */
  rewrite(start: string, line: string): void {
    this.change((text) => {
      const lines = text.split('\n');
      const at = lines.findIndex((known) => known.startsWith(start));
      return at < 0 ? text : lines.with(at, line).join('\n');
    });
  }

  private change(change: (text: string) => string): void {
    this.store.setState(({ text }) => ({ text: change(text) }));
  }
}
