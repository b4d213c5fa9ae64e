import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';

/** A backup as a screen shows it. */
export class BackupRun {
  /** The text of its step; null while none runs. */
  readonly status = createStore<{ text: string | null }>(() => ({ text: null }));

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  /** One at a time: another press does nothing. */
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
      tell(this.translate('Backup error'), messageOf(error));
    } finally {
      status.setState({ text: null });
      phone.awake.release('backup').catch(console.error);
    }
  }
}
