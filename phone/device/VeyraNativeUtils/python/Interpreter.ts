import type { ChildProcess } from 'node:child_process';
import type { ScriptOrder } from './python.child.ts';
import { runScript, type ScriptLimits } from './runScript.ts';
import { startSealed } from './startSealed.ts';

const LIMITS: ScriptLimits = { seconds: 60, megabytes: 1000, printedBytes: 1_000_000 };
/** One that waits takes some 160 MB. */
const UNUSED_MS = 5 * 60_000;

/** Runs Python scripts, each in a process of its own that can harm nothing. The next process starts ahead. */
export class Interpreter {
  private next: Promise<ChildProcess> | undefined;
  private unused: NodeJS.Timeout | undefined;
  private readonly running = new Set<ChildProcess>();

  /** `packages`: the real folder of installed ones. It needn't exist. */
  constructor(
    private readonly packages: string,
    private readonly limits = LIMITS,
  ) {}

  /** A blank script only makes the next process ready. */
  async run(order: ScriptOrder): Promise<string> {
    if (!order.code.trim()) {
      this.prepare();
      return '';
    }
    const ready = this.next ?? this.start();
    this.next = undefined;
    const child = await ready;
    this.prepare();
    return runScript(child, order, this.limits);
  }

  close(): void {
    clearTimeout(this.unused);
    for (const child of this.running) child.kill('SIGKILL');
  }

  private prepare(): void {
    if (!this.next) {
      const next = this.start();
      this.next = next;
      // Whoever waits for it hears of its failure; one that has gone is of no use.
      const forget = () => {
        if (this.next === next) this.next = undefined;
      };
      next.then((child) => child.once('exit', forget), forget);
    }
    clearTimeout(this.unused);
    this.unused = setTimeout(() => void this.next?.then((child) => child.kill('SIGKILL')), UNUSED_MS).unref();
  }

  private start(): Promise<ChildProcess> {
    const child = startSealed(this.packages);
    this.running.add(child);
    let complaint = '';
    child.stderr?.on('data', (text) => {
      complaint += text;
    });
    return new Promise((resolve, reject) => {
      child.once('message', () => resolve(child));
      child.once('error', reject);
      child.once('exit', () => {
        this.running.delete(child);
        if (complaint) console.error('The Python interpreter:', complaint.slice(0, 2000));
        reject(new Error('The Python interpreter could not start.'));
      });
    });
  }
}
