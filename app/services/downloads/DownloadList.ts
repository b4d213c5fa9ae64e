/*
 * Keeps the device's download tasks in a store, and lets the user resume, stop or delete one.
 * These actions go through `change`, which reads the whole list again afterwards instead of
 * editing the stored tasks itself.
 */
import { createStore } from 'zustand/vanilla';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { formatBytes } from '../utils/numbers.ts';
import { cancelDownload } from './downloadLinks.ts';
import { listDownloads, releaseDownload, resumeDownload } from './downloadTasks.ts';

const YES = { text: 'Yes', style: 'destructive' } as const;

/** All downloads of the app. */
export class DownloadList {
  readonly state = createStore<{ loading: boolean; tasks: DownloadTask[] }>(() => ({ loading: true, tasks: [] }));

  refresh = (): Promise<void> => this.change(async () => {});

  resume = ({ id }: DownloadTask): Promise<void> => this.change(() => resumeDownload(id));

  async stop({ id, bytesDownloaded }: DownloadTask): Promise<void> {
    const question = 'What has arrived of it ({{size}}) will be deleted.';
    // The size comes from the task as it was last listed, so it can lag behind a running download.
    // If the installation has already begun, `cancelDownload` waits for its end first.
    if (await isConfirmed('Stop download', question, YES, { size: formatBytes(bytesDownloaded) }, 'No'))
      await this.change(() => cancelDownload(id));
  }

  async delete({ id }: DownloadTask): Promise<void> {
    const question = 'It leaves this list. Its file stays.';
    if (await isConfirmed('Delete download', question, YES, undefined, 'No'))
      await this.change(() => releaseDownload(id));
  }

  /** Runs the action, then loads the list again. */
  private async change(act: () => Promise<void>): Promise<void> {
    this.state.setState({ loading: true });
    try {
      await act();
      this.state.setState({ tasks: await listDownloads() });
    } catch (error) {
      // If the action or the reading fails, the earlier `tasks` stay in the store.
      tellError(error);
    } finally {
      this.state.setState({ loading: false });
    }
  }
}
