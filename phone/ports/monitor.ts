import type { Events } from './events.ts';

export interface Usage {
  /** In percent of one core. */
  usedCpu: number;
  /** In MiB. */
  usedRam: number;
  uiFps: number;
}

/** Measures the processes that run models. */
export interface Monitor extends Events<{ update: Usage }> {
  start(options?: { cpu?: boolean }): Promise<void>;
  stop(): Promise<void>;
}
