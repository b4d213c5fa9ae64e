import { phone } from '../../../phone/ports/phone.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

/** After a successful check nobody is asked again for this long. */
const TRUST_MS = 10_000;

type Report = (event: 'lock asked' | 'lock passed' | 'lock failed') => void;

/** The optional lock before everything that shows the user's data. */
export class AppLock {
  private trustedUntil = 0;
  private asking: Promise<boolean> | undefined;
  /** Of those who wait for the answer. */
  private readonly reports = new Set<Report>();
  private readonly closings = new Set<() => void>();

  get isAsking(): boolean {
    return this.asking !== undefined;
  }

  /** Whether they may be shown. Whoever asks while the prompt is open shares its outcome. */
  localAuth(report?: Report): Promise<boolean> {
    if (Date.now() < this.trustedUntil) return Promise.resolve(true);
    if (report) this.reports.add(report);
    this.asking ??= this.ask().finally(() => {
      this.asking = undefined;
      this.reports.clear();
    });
    return this.asking;
  }

  /** For what shows the user's data over the screens: it closes when anybody fails, until the returned function is called. */
  onFailure(close: () => void): () => void {
    this.closings.add(close);
    return () => this.closings.delete(close);
  }

  private async ask(): Promise<boolean> {
    // Known from the first check on: later ones hold while the phone doesn't answer, too.
    if (!(await UserSettingsService.getSettingCached(UserSettingKey.LOCK_APP_BIOMETRIC))) return true;
    this.tell('lock asked');
    try {
      await phone.biometrics.authenticate();
      this.trustedUntil = Date.now() + TRUST_MS;
    } catch (error) {
      // A phone without biometrics can't be locked by them.
      if (!(error instanceof Error) || error.message !== 'not_enrolled') {
        console.log('The lock did not pass:', error);
        this.tell('lock failed');
        for (const close of this.closings) close();
        return false;
      }
    }
    this.tell('lock passed');
    return true;
  }

  private tell(event: Parameters<Report>[0]): void {
    for (const report of this.reports) report(event);
  }
}

/** The one of this app: its screens and the assistant over them share it. */
export const appLock = new AppLock();
