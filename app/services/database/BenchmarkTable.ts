import type { ResultSet } from '../../../phone/ports/database.ts';
import { type Columns, fromRow, insertInto, Repository, toValues } from './sql.ts';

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

const BENCHMARK: Columns<ModelBenchmarkRun> = {
  id: 'Id',
  modelName: 'ModelName',
  dateRun: 'DateRun',
  timeTakenMs: 'TimeTakenMs',
  prefillTps: 'PrefillTps',
  decodeTps: 'DecodeTps',
  maxRam: 'MaxRam',
  maxCpu: 'MaxCpu',
  prompt: 'Prompt',
  antiprompt: 'Antiprompt',
  response: 'Response',
  hardwareAcceleration: 'HardwareAcceleration',
  ngl: 'NGL',
};

export class BenchmarkTable extends Repository {
  insertModelBenchmarkRun(run: Omit<ModelBenchmarkRun, 'id'>): Promise<ResultSet[]> {
    const { id: _, ...columns } = BENCHMARK;
    return this.run(insertInto('ModelBenchmarkRuns', toValues(columns, run)));
  }

  async findModelBenchmarkRunsByName(modelName: string): Promise<ModelBenchmarkRun[]> {
    const rows = await this.rows('SELECT * FROM ModelBenchmarkRuns WHERE ModelName = ?', modelName);
    return rows.map((row) => fromRow(BENCHMARK, row));
  }

  async findModelBenchmarkRunById(id: number): Promise<ModelBenchmarkRun | null> {
    const row = await this.row('SELECT * FROM ModelBenchmarkRuns WHERE Id = ?', id);
    return row && fromRow(BENCHMARK, row);
  }

  /** The means over each model's runs. */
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
