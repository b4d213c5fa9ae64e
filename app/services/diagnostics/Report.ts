import { createStore } from 'zustand/vanilla';

/** A text that grows line by line. What is under way ends in "..." and is completed where it stands. */
export class Report {
  readonly store = createStore<{ text: string }>(() => ({ text: '' }));

  add(...lines: string[]): void {
    this.change((text) => text + lines.map((line) => `${line}\n`).join(''));
  }

  complete(pending: string, outcome: string): void {
    this.change((text) => text.replace(pending, () => pending + outcome));
  }

  /** The whole line that begins so. */
  rewrite(start: string, line: string): void {
    const isMeant = (known: string) => known.startsWith(start);
    this.change((text) => {
      const lines = text.split('\n');
      const at = lines.findIndex(isMeant);
      return at < 0 ? text : lines.with(at, line).join('\n');
    });
  }

  private change(change: (text: string) => string): void {
    this.store.setState(({ text }) => ({ text: change(text) }));
  }
}
