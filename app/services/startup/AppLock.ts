import { phone } from '../../../phone/ports/phone.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

/** After a successful check nobody is asked again for this long. */
const TRUST_MS = 10_000;

/** The optional lock before the whole app. */
export class AppLock {
  private trustedUntil = 0;
  private asking: Promise<boolean> | undefined;

  constructor(private readonly report: (event: 'lock asked' | 'lock passed' | 'lock failed') => void) {}

  get isAsking(): boolean {
    return this.asking !== undefined;
  }

  /** Whether the app may be shown. Whoever asks while the prompt is open shares its outcome. */
  localAuth(): Promise<boolean> {
    if (Date.now() < this.trustedUntil) return Promise.resolve(true);
    this.asking ??= this.ask().finally(() => {
      this.asking = undefined;
    });
    return this.asking;
  }

  private async ask(): Promise<boolean> {
    // Known from the first check on: later ones hold while the phone doesn't answer, too.
    if (!(await UserSettingsService.getSettingCached(UserSettingKey.LOCK_APP_BIOMETRIC))) return true;
    this.report('lock asked');
    try {
      await phone.biometrics.authenticate();
      this.trustedUntil = Date.now() + TRUST_MS;
    } catch (error) {
      // A phone without biometrics can't be locked by them.
      if (!(error instanceof Error) || error.message !== 'not_enrolled') {
        console.log('The lock did not pass:', error);
        this.report('lock failed');
        return false;
      }
    }
    this.report('lock passed');
    return true;
  }
}
