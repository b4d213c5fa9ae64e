/*
 * Lists local models with the averages of their stored runs, and benchmarks the selected ones in
 * turn. `init` fills the list; `runNow` measures and stores, then offers to share what was stored.
 * The status lives outside the class, so it also keeps a second instance from starting while a
 * benchmark runs. An error of one model is shown and leaves the others to run.
 */
import { createStore } from 'zustand/vanilla';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { ModelBenchmarkRun, ModelBenchmarkSummary } from '../database/BenchmarkTable.ts';
import { Database } from '../database/Database.ts';
import { getLocalModels, type LocalModelEntry } from '../engines/localModels.ts';
import { isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { sleep, toggled } from '../utils/values.ts';
import { BenchmarkService } from './BenchmarkService.ts';
import { type BenchmarkResult, runBenchmark, storeRun } from './runBenchmark.ts';

interface ModelBenchmarksState {
  /** Null until loaded. */
  models: ModelBenchmarkSummary[] | null;
  /** Names. */
  selected: string[];
  /**
   * Ends as soon as no model is selected.
   */
  isConfiguring: boolean;
  prompt: string;
}

/** Status of the running benchmark, or null. Global, because benchmarks continue after the screen has closed. */
export const benchmarkStatus = createStore<{ status: string | null }>(() => ({ status: null }));
/**
 * Also handed to the benchmark itself, which reports its steps through it.
 */
const show = (status: string | null) => benchmarkStatus.setState({ status });

/** Time for the overlay to appear. */
const OVERLAY_DELAY_MS = 200;

/**
 * The user agrees to this list. It has to be kept in step with the fields that `BenchmarkService`
 * sends.
 */
const OFFER = `Would you like to share your benchmark results? This will greatly help other users determine the best models to use.

What is sent: the model's name, its speeds, what it used, the app's version, your device's maker, model, memory and disk size, and the prompt with the model's reply.

Thank you!`;

/**
 * Zeros let a model without runs stand in the same list and be sorted by its number of runs.
 */
const neverRun = (modelName: string): ModelBenchmarkSummary => ({
  modelName,
  runs: 0,
  avgTimeTakenMs: 0,
  avgPrefillTps: 0,
  avgDecodeTps: 0,
  avgMaxRam: 0,
  avgMaxCpu: 0,
});

/** Runs benchmarks of the models on this device, and lists their results. */
export class ModelBenchmarks {
  readonly state = createStore<ModelBenchmarksState>(() => ({
    models: null,
    selected: [],
    isConfiguring: false,
    prompt: 'Please write a brief history of the world.',
  }));

  async init(): Promise<void> {
    try {
      const database = await Database.getInstance();
      const [files, run] = await Promise.all([getLocalModels(), database.aggregateModelBenchmarkRuns()]);
      const known = new Set(run.map(({ modelName }) => modelName));
      const names = new Set(files.map(({ name }) => name));
      // Models with runs stay listed even if their file is gone. With runs of a and c, and files a
      // and b, the list is a, c, b before sorting.
      const models = [...run, ...[...names].filter((name) => !known.has(name)).map(neverRun)];
      // Most runs first. Sorting is stable, so models with equally many runs keep their order. The
      // selection is cleared because a selected name may have left the list.
      this.state.setState({ models: models.sort((a, b) => b.runs - a.runs), selected: [] });
    } catch (error) {
      tellError(error);
    }
  }

  handleSelectModel(name: string): void {
    this.state.setState(({ selected, isConfiguring }) => {
      const now = toggled(selected, name);
      return { selected: now, isConfiguring: isConfiguring && now.length > 0 };
    });
  }

  /** Runs the selected models one after another. After an error it continues with the next one. */
  async runNow(): Promise<void> {
    const { selected, prompt } = this.state.getState();
    // A status that isn't null serves as the lock. It is set in the next line, before the first
    // await, so two quick calls can't both start.
    if (!selected.length || benchmarkStatus.getState().status) return;
    show(t('Starting benchmark...'));
    const runs: ModelBenchmarkRun[] = [];
    try {
      await sleep(OVERLAY_DELAY_MS);
      // The files are listed anew, so a selected model whose file has been deleted is left out.
      // Models run in the order of this list, not in that of the selection.
      const models = (await getLocalModels()).filter(({ name }) => selected.includes(name));
      for (const model of models) runs.push(...(await this.runBenchmark(model, prompt)));
    } catch (error) {
      // Reached if listing the files fails; errors of single models are handled in `runBenchmark`.
      tellError(error);
    } finally {
      // Cleared before the offer to share, so the status doesn't stay up while the user decides.
      show(null);
      this.state.setState({ isConfiguring: false, selected: [] });
    }
    if (runs.length && VEYRA_API_URL) await this.offerToShare(runs);
  }

  /** Returns an empty list after an error, which is shown to the user. */
  private async runBenchmark(model: LocalModelEntry, prompt: string): Promise<ModelBenchmarkRun[]> {
    // Measuring and saving have separate handlers, so the user learns whether the benchmark failed
    // or only its storage.
    let measured: BenchmarkResult;
    try {
      // This is the imported function, not the method around it.
      measured = await runBenchmark(model, prompt, show);
    } catch (error) {
      const message = 'Failed to run benchmark for model: {{model}}; Error: {{error}}';
      tell('Failed to run benchmark', message, { model: model.name, error });
      return [];
    }
    try {
      return [await storeRun(measured)];
    } catch (error) {
      tell('Failed to save benchmark run', messageOf(error));
      return [];
    }
  }

  private async offerToShare(runs: ModelBenchmarkRun[]): Promise<void> {
    if (!(await isConfirmed('Share Results', OFFER, { text: 'Share' }, undefined, 'No'))) return;
    try {
      // The first failure ends the loop. Runs sent before it stay shared.
      for (const run of runs) await BenchmarkService.shareBenchmarkResults(run);
      tell('Success', 'Benchmark results shared successfully.');
    } catch (error) {
      tell('Error Sharing Benchmark', messageOf(error));
    }
  }
}
