import { phone } from '../../../phone/ports/phone.ts';
import { LateWriter } from './LateWriter.ts';

/** A text of a screen that has only one. It is there again at the next visit. */
export class KeptText {
  private readonly writer = new LateWriter();

  constructor(private readonly key: string) {}

  async read(): Promise<string> {
    return (await phone.store.get(this.key)) ?? '';
  }

  keep(text: string): void {
    this.writer.later(() => (text ? phone.store.set(this.key, text) : phone.store.remove(this.key)));
  }

  /** At the end of a visit. */
  flush(): Promise<void> {
    return this.writer.flush();
  }
}
