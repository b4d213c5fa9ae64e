export interface Edit {
  kind: 'edit';
  key: string;
  /** The message as it is, and as it is to be. */
  text: string;
  edited: string;
}

/** Changes to messages. One that was closed without an answer, maybe by mistake, goes on the next time. */
export class Edits {
  private unfinished: Edit | null = null;

  begin(key: string, text: string): Edit {
    const last = this.unfinished;
    const edited = last?.key === key && last.text === text ? last.edited : text;
    this.unfinished = null;
    return { kind: 'edit', key, text, edited };
  }

  keep(edit: Edit): void {
    this.unfinished = edit;
  }
}
