import type { VeyraNativeUtilsPageSide } from '../ports/pageSide.ts';
import { reloadWindow } from './largeScreen.ts';

const SEND_EVERY_MS = 500;
const LEVELS = ['debug', 'log', 'info', 'warn', 'error'] as const;

/** Restarts the page when told, and sends its console's lines while the device keeps a log. */
export function serveNativeUtils(device: VeyraNativeUtilsPageSide): void {
  device.on('restart', () => reloadWindow());
  let lines: string[] = [];
  let isLogging = false;

  const send = () => {
    const sent = lines;
    lines = [];
    // A lost connection loses these lines; a message about it would only add to them.
    device.log(sent).catch(() => {});
  };
  const keep = (line: string) => {
    if (!lines.length) setTimeout(send, SEND_EVERY_MS);
    lines.push(line);
  };
  device.on('logging', () => {
    if (isLogging) return;
    isLogging = true;
    for (const level of LEVELS) {
      const original = console[level];
      console[level] = (...values: unknown[]) => {
        original(...values);
        keep(`${level} ${values.map(textOf).join(' ')}`);
      };
    }
  });
}

function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  if (value instanceof Error) return value.stack ?? value.message;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}
