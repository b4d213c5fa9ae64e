/** Events of all chat engines that run on the device. */
export interface EngineEvents {
  /** From "0" to "1". */
  REPL_PROGRESS: string;
  REPL_MSG: string;
  /** For example "prefill: 12.5;decode: 4.25;context usage: 30". Each field is optional. */
  REPL_STATS: string;
  REPL_ERROR: string;
  REPL_READY: undefined;
  INFER_MSG: string;
}
