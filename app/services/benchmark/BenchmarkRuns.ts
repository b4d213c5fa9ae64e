/*
 * Holds the state of a list of one model's stored benchmark runs, with a selection and at most one
 * open report. Methods change the store, and whoever shows it follows the store. Work on the
 * database goes through `try`, which shows errors instead of passing them on. A report is tied to
 * the id of its run, so results that arrive after it was closed are dropped.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { ModelBenchmarkRun } from '../database/BenchmarkTable.ts';
import { Database } from '../database/Database.ts';
import { isConfirmed, tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { toggled } from '../utils/values.ts';
import { BenchmarkService } from './BenchmarkService.ts';
import { benchmarkReport } from './benchmarkReport.ts';

interface BenchmarkRunsState {
  /** Null until loaded; oldest first. */
  runs: ModelBenchmarkRun[] | null;
  /** Ids. */
  selected: number[];
  /**
   * Null while no report is open. The text is empty until the run and the device's details have
   * been read.
   */
  report: { id: number; text: string; isSharing: boolean } | null;
}

const SHARE =
  "This will share all the information shown in the report above. This information will be aggregated to show the performance of different phones running local LLMs. This will help other users determine what's the best model to use! Thank you!";

/** The stored runs of one model. */
export class BenchmarkRuns {
  readonly state = createStore<BenchmarkRunsState>(() => ({ runs: null, selected: [], report: null }));

  constructor(private readonly modelName: string) {}

  /**
   * An arrow function, so it keeps `this` when it is passed on as a callback.
   */
  load = (): Promise<void> =>
    this.try('Error', async (database) => {
      this.state.setState({ runs: await database.findModelBenchmarkRunsByName(this.modelName) });
    });

  select(id: number): void {
    this.state.setState(({ selected }) => ({ selected: toggled(selected, id) }));
  }

  /** Deletes the selected runs, or all if none is selected. */
  async delete(): Promise<void> {
    const { runs, selected } = this.state.getState();
    // With runs 1, 2 and 3, a selection of [2] deletes only 2, and an empty selection deletes all
    // three. Before the runs are loaded the list is empty, and the user isn't asked.
    const ids = selected.length ? selected : (runs ?? []).map(({ id }) => id);
    const question = 'Are you sure you want to delete the selected runs?';
    const yes = { text: 'Delete', style: 'destructive' as const };
    if (!ids.length || !(await isConfirmed('Delete Runs', question, yes))) return;
    await this.try('Error', async (database) => {
      for (const id of ids) await database.deleteModelBenchmarkRunsById(id);
      // The selected ids no longer exist. If they stayed, the next call would try them again
      // instead of taking all runs.
      this.state.setState({ selected: [] });
      await this.load();
    });
  }

  async openReport(id: number): Promise<void> {
    // Opens the report before its text is there: `changeReport` needs the id in the state to add
    // the text later.
    this.state.setState({ report: { id, text: '', isSharing: false } });
    await this.try('Error', async (database) => {
      const text = benchmarkReport(await find(database, id), await phone.system.info());
      this.changeReport(id, { text });
    });
  }

  closeReport = (): void => this.state.setState({ report: null });

  async shareReport(): Promise<void> {
    const { report } = this.state.getState();
    // A second call while results are being sent does nothing.
    if (!report || report.isSharing) return;
    const { id } = report;
    // Without a server there is nothing to agree to. The question is skipped, and the service's
    // error tells the user why.
    if (VEYRA_API_URL && !(await isConfirmed('Share Benchmark', SHARE, { text: 'Share' }))) return;
    this.changeReport(id, { isSharing: true });
    await this.try('Error Sharing Benchmark', async (database) => {
      await BenchmarkService.shareBenchmarkResults(await find(database, id));
      tell('Success', 'Benchmark data shared successfully.');
    });
    // Also reached after a failure, since `try` doesn't throw it. Otherwise the report could never
    // be shared again while it is open.
    this.changeReport(id, { isSharing: false });
  }

  /** Does nothing if the report was closed. */
  private changeReport(id: number, changes: Partial<BenchmarkRunsState['report']>): void {
    // Compares ids, because another report may have been opened in the meantime; that one stays as
    // it is.
    this.state.setState(({ report }) => ({ report: report?.id === id ? { ...report, ...changes } : report }));
  }

  private async try(failure: string, act: (database: Database) => Promise<void>): Promise<void> {
    try {
      await act(await Database.getInstance());
    } catch (error) {
      // A run that is gone is no failure of sharing, so it gets the general title.
      tell(error instanceof MissingRun ? 'Error' : failure, messageOf(error));
    }
  }
}

/**
 * Lets `try` tell a missing run from other errors.
 */
class MissingRun extends Error {}

async function find(database: Database, id: number): Promise<ModelBenchmarkRun> {
  const run = await database.findModelBenchmarkRunById(id);
  if (!run) throw new MissingRun(t('Benchmark run {{id}} not found', { id }));
  return run;
}
