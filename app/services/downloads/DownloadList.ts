import { createStore } from 'zustand/vanilla';
import type { DownloadTask } from '../../../phone/ports/downloads.ts';
import { isConfirmed, tellError } from '../utils/alerts.ts';
import { cancelDownload } from './downloadLinks.ts';
import { listDownloads, releaseDownload, resumeDownload } from './downloadTasks.ts';

/** Every download of the app, whoever started it. `t` translates. */
export class DownloadList {
  readonly state = createStore<{ loading: boolean; tasks: DownloadTask[] }>(() => ({ loading: true, tasks: [] }));

  constructor(private readonly t: (text: string) => string) {}

  refresh = (): Promise<void> => this.change(async () => {});

  resume = ({ id }: DownloadTask): Promise<void> => this.change(() => resumeDownload(id));

  async stop({ id }: DownloadTask): Promise<void> {
    if (await this.confirms('Stop download', 'Are you sure you want to stop this task?')) {
      await this.change(() => cancelDownload(id));
    }
  }

  /** A finished one: its file stays. */
  async delete({ id }: DownloadTask): Promise<void> {
    if (await this.confirms('Delete download', 'Are you sure you want to delete this task?')) {
      await this.change(() => releaseDownload(id));
    }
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

  private confirms(title: string, question: string): Promise<boolean> {
    return isConfirmed(this.t(title), this.t(question), { text: 'Yes', style: 'destructive' }, 'No');
  }
}
