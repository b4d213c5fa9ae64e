/*
 * Carries out the actions on the user's data as a whole and keeps their progress in a store that
 * the page can watch. Each destructive action except clearing the cache asks first. Clearing goes
 * through one private method, which shows success for a moment, measures the sizes again and then
 * tells other screens. A restore reports its steps to the store, and once it has begun to write,
 * the app restarts whether it succeeds or not.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHARACTERS, EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import { Database } from '../database/Database.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { LAST_SELECTED } from '../firstrun/lastSelected.ts';
import { askToDelete } from '../memory/askToDelete.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { ask, isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { formatBytes } from '../utils/numbers.ts';
import { exportLogs } from './exportLogs.ts';
import { UserService } from './UserService.ts';
import { UserSettingsService } from './UserSettingsService.ts';

interface DataActionsState {
  messageCount: number;
  /** Null before they are measured. */
  historySize: string | null;
  cacheSize: string | null;
  /** Set for a moment after clearing. */
  cleared: { history: boolean; cache: boolean };
  /** What a restore is doing now; null when none runs. */
  restoring: string | null;
  isSharingLogs: boolean;
}

const OVERWRITES =
  'Importing data from backup will overwrite all existing data, including your conversation histories, created characters, etc. Are you sure?';
const IMPORTED = 'Import successful! Please restart the app to make sure all changes take effect.';
/** A backup doesn't hold the list of mini-apps, because their downloads aren't part of it. */
const APPS_ARE_MISSING =
  'Add your mini-apps again: until then memories, lorebooks, wallpaper, colours and faces have no effect.';
/**
 * All of these must be enabled, or the message after an import includes the hint to add them
 * again.
 */
const NEEDED_APPS: MiniAppName[] = [
  'LongTermMemoryScreen',
  'ReferencesAppScreen',
  'WallpaperAppScreen',
  'CharacterExpressionsAppScreen',
];
const NOT_IMPORTED =
  'Unable to restore Veyra from backup. Your backup file may be corrupted. Detailed error message: {{error}}';
const FIRST_RUN = 'Show Welcome Screen Again';
const FIRST_RUN_COMES =
  'Veyra starts anew and asks how you want to use her. Your chats stay, but you choose your model again.';

const CLEARED_SHOWS_MS = 2000;

/** Restores backups, shares logs, and deletes data, for the settings page. */
export class DataActions {
  readonly state = createStore<DataActionsState>(() => ({
    messageCount: 0,
    historySize: null,
    cacheSize: null,
    cleared: { history: false, cache: false },
    restoring: null,
    isSharingLogs: false,
  }));

  /** Shows each size as soon as it is measured. */
  calculateFolderSizes(): void {
    const { setState } = this.state;
    // The measurements run side by side. One that fails is only logged: its value stays as it was,
    // and the others still appear.
    const size = (bytes: Promise<number>, show: (text: string) => void) =>
      bytes.then((known) => show(formatBytes(known)), console.warn);
    size(UserService.calculateConversationHistorySize(), (historySize) => setState({ historySize }));
    size(UserService.calculateCacheSize(), (cacheSize) => setState({ cacheSize }));
    Database.getInstance()
      .then((database) => database.getNumberOfChatHistoryMessages())
      .then((messageCount) => setState({ messageCount }), console.warn);
  }

  /** Asks for an archive and replaces all data by its contents. */
  async importData(): Promise<void> {
    if (!(await isConfirmed('Warning', OVERWRITES, { text: 'OK', style: 'destructive' }))) return;
    // Set when the restore begins to write. From then on the running app may hold data that no
    // longer matches the storage, so it must restart even after an error.
    let hasToRestart = false;
    try {
      const [archive, ...others] = (await phone.documents.pick()).files;
      // Without exactly one file, nothing is restored and no message appears.
      if (!archive || others.length) return;
      await this.restore(archive.uri, () => {
        hasToRestart = true;
      });
      deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
      const apps = await UserSettingsService.getEnabledApps();
      const hasAll = NEEDED_APPS.every((app) => apps.includes(app));
      const message = hasAll ? IMPORTED : `${t(IMPORTED)}\n\n${t(APPS_ARE_MISSING)}`;
      // Can't be dismissed without the button, and the restart below waits for it.
      await ask('Success', message, [{ text: 'Restart Now' }], { cancelable: false });
    } catch (error) {
      await ask('Error', NOT_IMPORTED, [{ text: 'OK' }], { pieces: { error } });
    }
    // An error before the first write, such as an archive that can't be read, leaves the flag
    // false, and the app goes on with its old data.
    if (hasToRestart) await phone.VeyraNativeUtils.forceRestart();
  }

  async exportLogs(): Promise<void> {
    this.state.setState({ isSharingLogs: true });
    try {
      await exportLogs();
    } catch (error) {
      tell('Log error', messageOf(error));
    }
    // Reached after a failure too, because the error is caught above.
    this.state.setState({ isSharingLogs: false });
  }

  async handleClearHistory(): Promise<void> {
    const question = 'This will delete all chat histories. Are you sure?';
    const answer = await askToDelete('Warning', question);
    if (!answer) return;
    const clear = async () => {
      // Memories are forgotten only if the user chose this answer. With any other confirmation
      // this does nothing, both times.
      const forget = async () => answer === 'chat and memories' && LongTermMemoryService.forgetChats();
      // First: if the page is closed meanwhile, the chats are still there.
      await forget();
      await UserService.clearChatHistory();
      // Again: a reply may have ended meanwhile, and become a new memory.
      await forget();
    };
    // The event is sent when the success mark goes out, not as soon as the chats are deleted.
    await this.clear('history', clear, () => deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined));
  }

  handleClearCache(): Promise<void> {
    return this.clear('cache', UserService.clearCaches);
  }

  /** Shows the onboarding at the next start. Keeps the user's profile. */
  async showWelcomeScreenAgain(): Promise<void> {
    // An open chat needs its engine until the restart.
    if (!(await isConfirmed(FIRST_RUN, FIRST_RUN_COMES, { text: 'Restart Now' }))) return;
    try {
      // Read before the settings are overwritten, since the defaults would replace the persona.
      const persona = await UserSettingsService.getDefaultPersona();
      await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, persona });
      await phone.store.remove(LAST_SELECTED);
      // Last, because the restart ends the app: the settings and the removed selection must be
      // stored by then. If one of these steps fails, there is no restart and the error is shown.
      await phone.VeyraNativeUtils.forceRestart();
    } catch (error) {
      tellError(error);
    }
  }

  /**
   * Resolves when the work is done and the mark is shown, not when the mark goes out. After an
   * error there is no mark, no new measurement and no call of then.
   */
  private async clear(what: 'history' | 'cache', work: () => Promise<void>, then = () => {}): Promise<void> {
    // Changes one mark and copies the other, so clearing the history and the cache shortly after
    // each other doesn't disturb either.
    const show = (isCleared: boolean) =>
      this.state.setState(({ cleared }) => ({ cleared: { ...cleared, [what]: isCleared } }));
    try {
      await work();
    } catch (error) {
      return tellError(error);
    }
    show(true);
    setTimeout(() => {
      show(false);
      this.calculateFolderSizes();
      then();
    }, CLEARED_SHOWS_MS);
  }

  private async restore(archive: string, onWriting: () => void): Promise<void> {
    // Not awaited: if the phone can't be kept awake, this is logged and the restore runs all the
    // same.
    phone.awake.hold('restore').catch(console.error);
    try {
      // Loaded only when a restore starts. This is inside the try, so a failed import also
      // releases the hold.
      const { restoreBackup } = await import('../backup/restoreBackup.ts');
      await restoreBackup(archive, (restoring) => this.state.setState({ restoring }), onWriting);
    } finally {
      // Runs after errors too; otherwise the page would show a running restore for good.
      this.state.setState({ restoring: null });
      phone.awake.release('restore').catch(console.error);
    }
  }
}
