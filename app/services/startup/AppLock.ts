import { createStore } from 'zustand/vanilla';
import { Emitter } from '../../../phone/ports/events.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { messageOf } from '../utils/errors.ts';

/** For so long after a successful check the user isn't asked again. */
const TRUST_MS = 10_000;

type Report = (event: 'lock asked' | 'lock passed' | 'lock failed') => void;

/** The optional biometric lock of the app. */
export class AppLock {
  /** Whether the phone is asking who the user is. */
  readonly prompt = createStore<{ isOpen: boolean }>(() => ({ isOpen: false }));
  private trustedUntil = 0;
  private asking: Promise<boolean> | undefined;
  /** Callbacks of all that wait for the answer. */
  private readonly reports = new Set<Report>();
  private readonly events = new Emitter<{ pass: undefined }>();

  get isAsking(): boolean {
    return this.asking !== undefined;
  }

  /** Gives whether the user's data may be shown. Calls while the prompt is open get its result. */
  localAuth(report?: Report): Promise<boolean> {
    if (Date.now() < this.trustedUntil) {
      report?.('lock passed');
      return Promise.resolve(true);
    }
    if (report) this.reports.add(report);
    this.asking ??= this.ask().finally(() => {
      this.asking = undefined;
      this.prompt.setState({ isOpen: false });
      this.reports.clear();
    });
    return this.asking;
  }

  /** Whoever has asked. Returns a function that stops listening. */
  onPass(open: () => void): () => void {
    return this.events.on('pass', open);
  }

  private async ask(): Promise<boolean> {
    // Cached, so that the lock also works while the phone doesn't answer.
    if (!(await UserSettingsService.getSettingCached(UserSettingKey.LOCK_APP_BIOMETRIC))) {
      this.tell('lock passed');
      return true;
    }
    this.tell('lock asked');
    this.prompt.setState({ isOpen: true });
    try {
      await phone.biometrics.authenticate();
      this.trustedUntil = Date.now() + TRUST_MS;
    } catch (error) {
      if (messageOf(error) !== 'not_enrolled') {
        console.log('The lock did not pass:', error);
        this.tell('lock failed');
        return false;
      }
      // Without enrolled biometrics the lock can't work, so it is switched off.
      UserSettingsService.saveSetting(UserSettingKey.LOCK_APP_BIOMETRIC, false).catch(console.error);
    }
    this.tell('lock passed');
    this.events.emit('pass', undefined);
    return true;
  }

  private tell(event: Parameters<Report>[0]): void {
    for (const report of this.reports) report(event);
  }
}

/** Shared by the screens and the assistant. */
export const appLock = new AppLock();
