import { NO_ANSWER } from '../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { tellError } from './alerts.ts';
import { DebouncedWriter } from './DebouncedWriter.ts';
import { messageOf } from './errors.ts';

/** The text of a screen that has only one text. It is stored for the next visit. */
export class PersistentText {
  private readonly writer = new DebouncedWriter();
  /** The user knows that the text isn't stored, such as on a full disk. */
  private hasTold = false;

  constructor(private readonly key: string) {}

  async read(): Promise<string> {
    return (await phone.store.get(this.key)) ?? '';
  }

  save(text: string): void {
    this.writer.schedule(async () => {
      try {
        await (text ? phone.store.set(this.key, text) : phone.store.remove(this.key));
        this.hasTold = false;
      } catch (error) {
        // A lost connection is shown anyway.
        if (!this.hasTold && messageOf(error) !== NO_ANSWER) {
          this.hasTold = true;
          tellError(error);
        }
        throw error;
      }
    });
  }

  /** Stores the last change at once, for the end of a visit. */
  flush(): Promise<void> {
    return this.writer.flush();
  }
}
