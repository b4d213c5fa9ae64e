import { messageOf } from '../../utils/errors.ts';

/** Where so many fail, the fault isn't their own. */
const TOO_MANY = 20;

/** What went wrong in a pass that goes on all the same. */
export class Failures {
  private readonly messages: string[] = [];
  private readonly counts = new Map<string, number>();

  /** A failure is logged and kept for the end. After many of one owner the rest of it waits for the next pass. */
  async passOver(what: string, work: () => Promise<unknown>, owner = what): Promise<void> {
    const failed = this.counts.get(owner) ?? 0;
    if (failed >= TOO_MANY) return;
    try {
      await work();
    } catch (error) {
      this.counts.set(owner, failed + 1);
      console.error(`${what} was passed over:`, messageOf(error));
      this.add(messageOf(error));
    }
  }

  add(message: string): void {
    this.messages.push(message);
  }

  /** Fails when anything did, with the first reason. */
  tell(): void {
    const [first, ...others] = this.messages;
    if (first !== undefined) throw new Error(others.length ? `${first} (and ${others.length} more failures)` : first);
  }
}
