import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import { tell } from '../../utils/alerts.ts';
import { getHumanFriendlyTimeInterval } from '../../utils/dates.ts';
import { LongTermMemoryService } from '../LongTermMemoryService.ts';
import { countMemories, type MemoryCounts, NO_COUNTS } from './memoryCounts.ts';

/** No limit in practice. */
const ALL_MEMORIES = 1_000_000;

interface IngestionState {
  counts: MemoryCounts;
  isRunning: boolean;
  status: string;
}

/** Runs the memory process for the user, and counts what is left to process. */
export class Ingestion {
  readonly state = createStore<IngestionState>(() => ({ counts: NO_COUNTS, isRunning: false, status: '' }));
  private counting: Promise<void> | undefined;

  /** Never throws. Calls during a count wait for its result. */
  updateCounts(): Promise<void> {
    this.counting ??= countMemories()
      .then((counts) => this.state.setState({ counts }), console.error)
      .finally(() => {
        this.counting = undefined;
      });
    return this.counting;
  }

  /** `afterwards` reloads the memories, also after a failure. */
  async ingest(afterwards: () => Promise<void>): Promise<void> {
    if (this.state.getState().isRunning) return;
    this.state.setState({ isRunning: true, status: t('starting...') });
    try {
      await LongTermMemoryService.runMemoryProcess(true, this.report, ALL_MEMORIES);
    } catch (error) {
      tell('Error', 'Error ingesting: {{error}}', { error });
    }
    // Even a failed process may have changed memories.
    await afterwards();
    this.state.setState({ isRunning: false });
  }

  private readonly report = (text: string, done = 0, total = 0, passedMs = 0): void => {
    const seconds = done ? ((total - done) * passedMs) / done / 1000 : 0;
    const left = seconds >= 1 ? ` ${t('({{time}} remaining)', { time: getHumanFriendlyTimeInterval(seconds) })}` : '';
    this.state.setState({ status: text + left });
    void this.updateCounts();
  };
}
