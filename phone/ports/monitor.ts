import type { Events } from './events.ts';

export interface Usage {
  /** Percent, one busy core being 100. */
  usedCpu: number;
  /** MB of 1,048,576 bytes. */
  usedRam: number;
  uiFps: number;
}

/** What the processes that run the models use. */
export interface Monitor extends Events<{ update: Usage }> {
  start(options?: { cpu?: boolean }): Promise<void>;
  stop(): Promise<void>;
}
