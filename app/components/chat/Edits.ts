export interface Edit {
  kind: 'edit';
  key: string;
  /** The current text of the message, and the changed one. */
  text: string;
  edited: string;
}

/** Keeps an edited text when the editor was closed without an answer, maybe by mistake. */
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
