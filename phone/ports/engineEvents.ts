/** What every on-device chat engine reports, on one channel for all of them. */
export interface EngineEvents {
  /** "0" to "1". */
  REPL_PROGRESS: string;
  REPL_MSG: string;
  /** "prefill: 12.5;decode: 4.25;context usage: 30", each field optional. */
  REPL_STATS: string;
  REPL_ERROR: string;
  REPL_READY: undefined;
  INFER_MSG: string;
}
