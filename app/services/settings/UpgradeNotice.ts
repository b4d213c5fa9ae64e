import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_VERSION } from '../../config/release.ts';
import { RELEASES } from '../../config/releaseNotes.ts';
import { t } from '../../i18n/translation.ts';

const LAST_VERSION = 'last-app-version';
/** Earlier major versions can't be upgraded in place. */
const OLDEST_MAJOR = 6;

interface Notice {
  title: string;
  body: string;
  /** The user has to make a backup and reinstall the app. */
  isMajor: boolean;
}

/** Tells the user once what has changed since the last version. */
export class UpgradeNotice {
  readonly state = createStore<{ notice: Notice | null }>(() => ({ notice: null }));

  /** If it fails, the next start tries again. */
  async check(): Promise<void> {
    const before = await phone.store.get(LAST_VERSION);
    if (before === null) return rememberVersion();
    if (before === APP_VERSION) return;
    if (majorOf(before) < OLDEST_MAJOR) {
      const body = t('This is a major version upgrade. Please backup & re-install the app to continue.');
      this.state.setState({ notice: { title: t('Major Version Upgrade'), body, isMajor: true } });
      return;
    }
    const body = await upgradeFrom(before);
    await rememberVersion();
    const title = t('Upgraded from v{{before}} to v{{now}}', { before, now: APP_VERSION });
    this.state.setState({ notice: { title, body, isMajor: false } });
  }

  readonly hide = (): void => this.state.setState({ notice: null });

  async goOnAnyway(): Promise<void> {
    this.hide();
    await rememberVersion();
  }
}

/** Gives the notes of all releases since that version. */
async function upgradeFrom(version: string): Promise<string> {
  // Loaded only for an upgrade.
  const { UserService } = await import('./UserService.ts');
  let running = version;
  let notes = '';
  for (const step of RELEASES) {
    if (step.from !== running) continue;
    if (step.clearsCaches) await UserService.clearCaches();
    notes += step.notes ?? '';
    running = step.to;
  }
  return notes;
}

function majorOf(version: string): number {
  const major = Number.parseInt(version.split('.')[0] ?? '', 10);
  return Number.isNaN(major) ? OLDEST_MAJOR : major;
}

function rememberVersion(): Promise<void> {
  return phone.store.set(LAST_VERSION, APP_VERSION);
}
