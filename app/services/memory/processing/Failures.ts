import { t } from '../../../i18n/translation.ts';
import { translateError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';

/** After so many failures of one kind, the rest would probably fail, too. */
const MAXIMUM_FAILURES = 20;

/** Collects the failures of a pass, which goes on after them. */
export class Failures {
  private readonly messages: string[] = [];
  private readonly counts = new Map<string, number>();

  /** Runs `work` and records a failure. After many failures of one owner, its work is skipped until the next pass. */
  async attempt(what: string, work: () => Promise<unknown>, owner = what): Promise<void> {
    const failed = this.counts.get(owner) ?? 0;
    if (failed >= MAXIMUM_FAILURES) return;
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

  /** Throws the first failure, if there was one. */
  throwFirst(): void {
    const [first, ...others] = this.messages;
    if (first === undefined) return;
    const said = { error: translateError(first), count: others.length };
    throw new Error(others.length ? t('{{error}} (and {{count}} more failures)', said) : first);
  }
}
