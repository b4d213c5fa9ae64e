import { phone } from '../../../phone/ports/phone.ts';
import { DebouncedWriter } from './DebouncedWriter.ts';

/** The text of a screen that has only one text. It is stored for the next visit. */
export class PersistentText {
  private readonly writer = new DebouncedWriter();

  constructor(private readonly key: string) {}

  async read(): Promise<string> {
    return (await phone.store.get(this.key)) ?? '';
  }

  save(text: string): void {
    this.writer.schedule(() => (text ? phone.store.set(this.key, text) : phone.store.remove(this.key)));
  }

  /** Stores the last change at once, for the end of a visit. */
  flush(): Promise<void> {
    return this.writer.flush();
  }
}
