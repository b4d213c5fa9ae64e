import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import type { ModelBenchmarkRun } from '../database/BenchmarkTable.ts';
import { Database } from '../database/Database.ts';
import { messageOf } from '../utils/errors.ts';
import { BenchmarkService } from './BenchmarkService.ts';
import { benchmarkReport } from './benchmarkReport.ts';

interface BenchmarkRunsState {
  /** Null until read; oldest first. */
  runs: ModelBenchmarkRun[] | null;
  /** Ids. */
  selected: number[];
  report: { id: number; text: string; isSharing: boolean } | null;
}

const SHARE =
  "This will share all the information shown in the report above. This information will be aggregated to show the performance of different phones running local LLMs. This will help other users determine what's the best model to use! Thank you!";

/** The stored runs of one model. `t` translates. */
export class BenchmarkRuns {
  readonly state = createStore<BenchmarkRunsState>(() => ({ runs: null, selected: [], report: null }));

  constructor(
    private readonly modelName: string,
    private readonly t: (text: string) => string,
  ) {}

  load = (): Promise<void> =>
    this.try(this.t('Error'), async (database) => {
      this.state.setState({ runs: await database.findModelBenchmarkRunsByName(this.modelName) });
    });

  select(id: number): void {
    this.state.setState(({ selected }) => ({
      selected: selected.includes(id) ? selected.filter((one) => one !== id) : [...selected, id],
    }));
  }

  /** The selected ones, or all. */
  async delete(): Promise<void> {
    const { runs, selected } = this.state.getState();
    const ids = selected.length ? selected : (runs ?? []).map(({ id }) => id);
    const question = this.t('Are you sure you want to delete the selected runs?');
    if (!ids.length || !(await this.confirms(this.t('Delete Runs'), question, this.t('Delete'), 'destructive'))) return;
    await this.try(this.t('Error'), async (database) => {
      for (const id of ids) await database.deleteModelBenchmarkRunsById(id);
      this.state.setState({ selected: [] });
      await this.load();
    });
  }

  async openReport(id: number): Promise<void> {
    this.state.setState({ report: { id, text: '', isSharing: false } });
    await this.try(this.t('Error'), async (database) => {
      const text = benchmarkReport(await find(database, id), await phone.system.info());
      this.changeReport(id, { text });
    });
  }

  closeReport = (): void => this.state.setState({ report: null });

  async shareReport(): Promise<void> {
    const { report } = this.state.getState();
    if (!report || report.isSharing) return;
    const { id } = report;
    if (VEYRA_API_URL && !(await this.confirms('Share Benchmark', SHARE, 'Share'))) return;
    this.changeReport(id, { isSharing: true });
    await this.try('Error Sharing Benchmark', async (database) => {
      await BenchmarkService.shareBenchmarkResults(await find(database, id));
      this.alert('Success', 'Benchmark data shared successfully.');
    });
    this.changeReport(id, { isSharing: false });
  }

  /** Unless it has been closed. */
  private changeReport(id: number, changes: Partial<BenchmarkRunsState['report']>): void {
    this.state.setState(({ report }) => ({ report: report?.id === id ? { ...report, ...changes } : report }));
  }

  private async try(failure: string, act: (database: Database) => Promise<void>): Promise<void> {
    try {
      await act(await Database.getInstance());
    } catch (error) {
      this.alert(error instanceof MissingRun ? this.t('Error') : failure, messageOf(error));
    }
  }

  private async confirms(title: string, question: string, yes: string, style?: 'destructive'): Promise<boolean> {
    const buttons = [
      { text: this.t('Cancel'), style: 'cancel' as const },
      { text: yes, style },
    ];
    return (await phone.alerts.show(title, question, buttons)) === 1;
  }

  private alert(title: string, message: string): void {
    phone.alerts.show(title, message).catch(console.error);
  }
}

class MissingRun extends Error {}

async function find(database: Database, id: number): Promise<ModelBenchmarkRun> {
  const run = await database.findModelBenchmarkRunById(id);
  if (!run) throw new MissingRun(`Benchmark run ${id} not found`);
  return run;
}
