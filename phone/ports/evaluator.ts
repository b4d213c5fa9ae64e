/** JavaScript of others: it knows the language's own objects and nothing else, and has one second. */
export interface Evaluator {
  /** The value of the last expression. */
  run(code: string): Promise<unknown>;
}
