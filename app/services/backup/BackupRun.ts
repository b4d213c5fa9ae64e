import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

/** Makes a backup and tells a screen its progress. */
export class BackupRun {
  /** What it is doing now; null when no backup runs. */
  readonly status = createStore<{ text: string | null }>(() => ({ text: null }));

  /** Does nothing while a backup runs. */
  async start(): Promise<void> {
    const { status } = this;
    if (status.getState().text !== null) return;
    status.setState({ text: '' });
    phone.awake.hold('backup').catch(console.error);
    try {
      const { backupData } = await import('./backupData.ts');
      await backupData(`backup_${Date.now()}.veyradata`, (text) => status.setState({ text }));
    } catch (error) {
      console.error('The backup failed:', messageOf(error));
      tell('Backup error', messageOf(error));
    } finally {
      status.setState({ text: null });
      phone.awake.release('backup').catch(console.error);
    }
  }
}
