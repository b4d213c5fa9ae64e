/** A model job of the background queue, as its file holds it. */
export interface TaskRecord {
  id: string;
  type: 'summarise' | 'infer';
  note: string;
  inputJSON: string;
  queuePosition: number;
  timeTakenMs: number;
  /** Once it has run. */
  outputJSON?: string;
  error?: string;
}
