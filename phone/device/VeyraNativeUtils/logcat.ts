import { format } from 'node:util';
import type { Files } from '../../ports/files.ts';

const LOG_FILE = '/caches/logcat.txt';
/** In characters. A larger log is cleared. */
const LARGEST_LOG = 10_000_000;
const WRITE_EVERY_MS = 500;

const LEVELS = ['debug', 'log', 'info', 'warn', 'error'] as const;

const SECRETS: [pattern: RegExp, kept: string][] = [
  [/\b(Bearer|Basic)\s+[\w+/=.~-]{8,}/gi, '$1 …'],
  [/((?:api[-_ ]?key|authorization|cookie|password|secret|token)["']?\s*[:=]\s*)("[^"]*"|'[^']*'|[^\s,;}]+)/gi, '$1…'],
  [/\b(sk|pk|xi|hf|ghp)[-_][\w-]{16,}/g, '$1-…'],
];

/** Writes the console output of page and device to one file. */
export class Logcat {
  capturing = false;
  private waiting = '';
  private written = 0;
  private timer: NodeJS.Timeout | undefined;
  private restore: (() => void)[] = [];

  constructor(private readonly files: Files) {}

  async start(): Promise<void> {
    if (this.capturing) return;
    this.capturing = true;
    for (const level of LEVELS) {
      const original = console[level];
      const replaced = (...values: unknown[]) => {
        original(...values);
        this.add([`${level} ${format(...values)}`]);
      };
      console[level] = replaced;
      this.restore.push(() => {
        if (console[level] === replaced) console[level] = original;
      });
    }
    // Appends to the log of the last run, which may explain a crash.
    await this.files.appendText(LOG_FILE, '');
    this.written = (await this.files.stat(LOG_FILE)).size;
  }

  add(lines: string[]): void {
    if (!this.capturing) return;
    const time = new Date().toISOString();
    for (const line of lines) this.waiting += `${time} ${withoutSecrets(line)}\n`;
    this.timer ??= setTimeout(() => this.write(), WRITE_EVERY_MS).unref();
  }

  async stop(): Promise<void> {
    for (const step of this.restore) step();
    this.restore = [];
    this.capturing = false;
    clearTimeout(this.timer);
    await this.write();
  }

  private async write(): Promise<void> {
    this.timer = undefined;
    const text = this.waiting;
    if (!text) return;
    this.waiting = '';
    const isFull = this.written + text.length > LARGEST_LOG;
    this.written = text.length + (isFull ? 0 : this.written);
    // Reporting the error would only add to the log.
    await (isFull ? this.files.writeText(LOG_FILE, text) : this.files.appendText(LOG_FILE, text)).catch(() => {});
  }
}

export function withoutSecrets(text: string): string {
  return SECRETS.reduce((line, [pattern, kept]) => line.replace(pattern, kept), text);
}
