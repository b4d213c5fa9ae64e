import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { NotificationService } from '../notifications/NotificationService.ts';
import { messageOf } from '../utils/errors.ts';

/** Whether work may go on while the user is in other apps, and the way to stop it. */
export class BackgroundPermission {
  readonly state = createStore<{ isGranted: boolean; status: string }>(() => ({ isGranted: false, status: '' }));

  /** Finished work is told by notices. */
  async open(): Promise<void> {
    await NotificationService.requestPermission().catch(console.error);
  }

  async check(): Promise<void> {
    try {
      const isGranted = await phone.LlamaCpp.isAppearOnTopGranted();
      const status = isGranted ? 'Permission granted successfully!' : 'MISSING_PERMISSION';
      this.state.setState({ isGranted, status });
    } catch (error) {
      this.state.setState({ status: messageOf(error) });
    }
  }

  async killAllWidgets(): Promise<void> {
    try {
      await phone.TaskMgr.killTaskQueueWidget();
      await phone.LlamaCpp.killReplWidget();
    } catch (error) {
      console.error('The background work could not be stopped:', messageOf(error));
    }
  }
}
