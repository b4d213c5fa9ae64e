import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import type { ModelBenchmarkRun, ModelBenchmarkSummary } from '../database/BenchmarkTable.ts';
import { Database } from '../database/Database.ts';
import { getLocalModels, type LocalModelEntry } from '../engines/localModels.ts';
import { messageOf } from '../utils/errors.ts';
import { sleep } from '../utils/values.ts';
import { BenchmarkService } from './BenchmarkService.ts';
import { type Measured, runBenchmark, storeRun } from './runBenchmark.ts';

interface ModelBenchmarksState {
  /** Null until read. */
  models: ModelBenchmarkSummary[] | null;
  /** Names. */
  selected: string[];
  isConfiguring: boolean;
  prompt: string;
}

/** What is being run, or null. The runs go on when their screen has closed, so all screens share it. */
export const benchmarkStatus = createStore<{ status: string | null }>(() => ({ status: null }));
const tell = (status: string | null) => benchmarkStatus.setState({ status });

/** Until the screen is covered. */
const COVERING_MS = 200;

const OFFER = `Would you like to share your benchmark results? This will greatly help other users determine the best models to use.

What is sent: the model's name, its speeds, what it used, the app's version, your device's maker, model, memory and disk size, and the prompt with the model's reply.

Thank you!`;

const neverRun = (modelName: string): ModelBenchmarkSummary => ({
  modelName,
  runs: 0,
  avgTimeTakenMs: 0,
  avgPrefillTps: 0,
  avgDecodeTps: 0,
  avgMaxRam: 0,
  avgMaxCpu: 0,
});

/** The models on this device and how fast they are. `t` translates. */
export class ModelBenchmarks {
  readonly state = createStore<ModelBenchmarksState>(() => ({
    models: null,
    selected: [],
    isConfiguring: false,
    prompt: 'Please write a brief history of the world.',
  }));

  constructor(private readonly t: (text: string) => string) {}

  async init(): Promise<void> {
    try {
      const database = await Database.getInstance();
      const [files, run] = await Promise.all([getLocalModels(), database.aggregateModelBenchmarkRuns()]);
      const known = new Set(run.map(({ modelName }) => modelName));
      const names = new Set(files.map(({ name }) => name));
      const models = [...run, ...[...names].filter((name) => !known.has(name)).map(neverRun)];
      this.state.setState({ models: models.sort((a, b) => b.runs - a.runs), selected: [] });
    } catch (error) {
      this.alert(this.t('Error'), messageOf(error));
    }
  }

  handleSelectModel(name: string): void {
    this.state.setState(({ selected, isConfiguring }) => {
      const now = selected.includes(name) ? selected.filter((one) => one !== name) : [...selected, name];
      return { selected: now, isConfiguring: isConfiguring && now.length > 0 };
    });
  }

  /** One model after the other. One that fails doesn't keep the others from running. */
  async runNow(): Promise<void> {
    const { selected, prompt } = this.state.getState();
    if (!selected.length || benchmarkStatus.getState().status) return;
    tell('Starting benchmark...');
    const runs: ModelBenchmarkRun[] = [];
    try {
      await sleep(COVERING_MS);
      const models = (await getLocalModels()).filter(({ name }) => selected.includes(name));
      for (const model of models) runs.push(...(await this.runBenchmark(model, prompt)));
    } catch (error) {
      this.alert(this.t('Error'), messageOf(error));
    } finally {
      tell(null);
      this.state.setState({ isConfiguring: false, selected: [] });
    }
    if (runs.length && VEYRA_API_URL) await this.offerToShare(runs);
  }

  /** Nothing after a failure, which is told. */
  private async runBenchmark(model: LocalModelEntry, prompt: string): Promise<ModelBenchmarkRun[]> {
    let measured: Measured;
    try {
      measured = await runBenchmark(model, prompt, tell);
    } catch (error) {
      const message = `Failed to run benchmark for model: ${model.name}; Error: ${messageOf(error)}`;
      this.alert('Failed to run benchmark', message);
      return [];
    }
    try {
      return [await storeRun(measured)];
    } catch (error) {
      this.alert(this.t('Failed to save benchmark run'), messageOf(error));
      return [];
    }
  }

  private async offerToShare(runs: ModelBenchmarkRun[]): Promise<void> {
    const buttons = [{ text: 'No', style: 'cancel' as const }, { text: 'Share' }];
    if ((await phone.alerts.show('Share Results', OFFER, buttons)) !== 1) return;
    try {
      for (const run of runs) await BenchmarkService.shareBenchmarkResults(run);
      this.alert('Success', 'Benchmark results shared successfully.');
    } catch (error) {
      this.alert('Error Sharing Benchmark', messageOf(error));
    }
  }

  private alert(title: string, message: string): void {
    phone.alerts.show(title, message).catch(console.error);
  }
}
