import type { DownloadTask } from '../../ports/downloads.ts';
import type { Notices } from '../../ports/notices.ts';

const CHANNEL = 'downloads';
const LOW_IMPORTANCE = 2;
const UPDATE_EVERY_MS = 3_000;

/** One silent notice with the progress of all running downloads. */
export class SummaryNotice {
  private id = '';
  private told = 0;

  constructor(private readonly notices: Pick<Notices, 'createChannel' | 'show' | 'remove'>) {}

  async enable(group: string): Promise<void> {
    this.id = `downloads-${group}`;
    await this.notices.createChannel({ id: CHANNEL, name: 'Downloads', importance: LOW_IMPORTANCE });
    await this.notices.remove(this.id);
  }

  update(tasks: DownloadTask[]): void {
    const running = tasks.filter((task) => task.state === 'DOWNLOADING');
    if (!this.id || (running.length && Date.now() - this.told < UPDATE_EVERY_MS)) return;
    this.told = running.length ? Date.now() : 0;
    const change = running.length ? this.notices.show(this.notice(running)) : this.notices.remove(this.id);
    Promise.resolve(change).catch((error) => console.error('The notice of the downloads failed:', error));
  }

  private notice(running: DownloadTask[]) {
    const done = running.reduce((sum, task) => sum + task.bytesDownloaded, 0);
    const total = running.reduce((sum, task) => sum + task.bytesTotal, 0);
    const isKnown = running.every((task) => task.bytesTotal > 0);
    const body = isKnown ? `${Math.floor((done / total) * 100)}%` : '';
    return { id: this.id, channelId: CHANNEL, category: 'download', title: 'Downloading...', body };
  }
}
