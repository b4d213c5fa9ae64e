import type { ResultSet } from '../../../phone/ports/database.ts';
import { defineTable } from './defineTable.ts';
import { Repository } from './sql.ts';

export interface ModelBenchmarkRun {
  id: number;
  modelName: string;
  /** ISO 8601. */
  dateRun: string;
  timeTakenMs: number;
  prefillTps: number;
  decodeTps: number;
  maxRam: number;
  maxCpu: number;
  prompt: string;
  antiprompt: string;
  response: string;
  hardwareAcceleration: string;
  /** Model layers on the accelerator. */
  ngl: number;
}

export interface ModelBenchmarkSummary {
  modelName: string;
  runs: number;
  avgTimeTakenMs: number;
  avgPrefillTps: number;
  avgDecodeTps: number;
  avgMaxRam: number;
  avgMaxCpu: number;
}

export const BENCHMARK_RUNS = defineTable<ModelBenchmarkRun>({
  name: 'ModelBenchmarkRuns',
  title: 'model benchmark runs',
  columns: {
    id: 'Id INTEGER PRIMARY KEY AUTOINCREMENT',
    modelName: 'ModelName TEXT NOT NULL',
    dateRun: 'DateRun TEXT NOT NULL',
    timeTakenMs: 'TimeTakenMs INTEGER NOT NULL',
    prefillTps: 'PrefillTps INTEGER NOT NULL',
    decodeTps: 'DecodeTps INTEGER NOT NULL',
    maxRam: 'MaxRam INTEGER NOT NULL',
    maxCpu: 'MaxCpu INTEGER NOT NULL',
    prompt: 'Prompt TEXT NOT NULL',
    antiprompt: 'Antiprompt TEXT NOT NULL',
    response: 'Response TEXT NOT NULL',
    hardwareAcceleration: "HardwareAcceleration TEXT DEFAULT 'CPU'",
    ngl: 'NGL INTEGER DEFAULT 0',
  },
  addedLater: ['hardwareAcceleration', 'ngl'],
  indexes: ['CREATE INDEX IF NOT EXISTS ModelBenchmarkRuns_ModelName_Index ON ModelBenchmarkRuns (ModelName)'],
});

export class BenchmarkTable extends Repository {
  insertModelBenchmarkRun(run: Omit<ModelBenchmarkRun, 'id'>): Promise<ResultSet[]> {
    return this.run(BENCHMARK_RUNS.insert(run));
  }

  findModelBenchmarkRunsByName(modelName: string): Promise<ModelBenchmarkRun[]> {
    return this.find(BENCHMARK_RUNS, 'WHERE ModelName = ?', modelName);
  }

  findModelBenchmarkRunById(id: number): Promise<ModelBenchmarkRun | null> {
    return this.findFirst(BENCHMARK_RUNS, 'WHERE Id = ?', id);
  }

  /** The averages of each model's runs. */
  async aggregateModelBenchmarkRuns(): Promise<ModelBenchmarkSummary[]> {
    const rows = await this.rows(
      `SELECT ModelName AS modelName, COUNT(*) AS runs, AVG(TimeTakenMs) AS avgTimeTakenMs,
         AVG(PrefillTps) AS avgPrefillTps, AVG(DecodeTps) AS avgDecodeTps, AVG(MaxRam) AS avgMaxRam,
         AVG(MaxCpu) AS avgMaxCpu
       FROM ModelBenchmarkRuns GROUP BY ModelName`,
    );
    return rows as ModelBenchmarkSummary[];
  }

  deleteModelBenchmarkRunsById(id: number): Promise<ResultSet[]> {
    return this.write('DELETE FROM ModelBenchmarkRuns WHERE Id = ?', id);
  }
}
