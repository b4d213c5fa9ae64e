/** Runs untrusted JavaScript in a sandbox without any APIs, for at most one second. */
export interface Evaluator {
  /** Returns the value of the last expression. */
  run(code: string): Promise<unknown>;
}
