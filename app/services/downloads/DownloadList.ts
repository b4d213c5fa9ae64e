import { createStore } from 'zustand/vanilla';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { t } from '../../i18n/translation.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { formatBytes } from '../utils/numbers.ts';
import { cancelDownload } from './downloadLinks.ts';
import { listDownloads, releaseDownload, resumeDownload } from './downloadTasks.ts';

const YES = { text: 'Yes', style: 'destructive' } as const;

/** Every download of the app, whoever started it. */
export class DownloadList {
  readonly state = createStore<{ loading: boolean; tasks: DownloadTask[] }>(() => ({ loading: true, tasks: [] }));

  refresh = (): Promise<void> => this.change(async () => {});

  resume = ({ id }: DownloadTask): Promise<void> => this.change(() => resumeDownload(id));

  async stop({ id, bytesDownloaded }: DownloadTask): Promise<void> {
    const question = t('What has arrived of it ({{size}}) will be deleted.', { size: formatBytes(bytesDownloaded) });
    if (await isConfirmed(t('Stop download'), question, YES, 'No')) await this.change(() => cancelDownload(id));
  }

  async delete({ id }: DownloadTask): Promise<void> {
    const question = t('It leaves this list. Its file stays.');
    if (await isConfirmed(t('Delete download'), question, YES, 'No')) await this.change(() => releaseDownload(id));
  }

  /** Reads the list once the change has taken effect. */
  private async change(act: () => Promise<void>): Promise<void> {
    this.state.setState({ loading: true });
    try {
      await act();
      this.state.setState({ tasks: await listDownloads() });
    } catch (error) {
      tellError(error);
    } finally {
      this.state.setState({ loading: false });
    }
  }
}
