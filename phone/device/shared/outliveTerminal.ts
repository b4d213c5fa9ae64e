import { isatty } from 'node:tty';

/** Asked at the start: a terminal that was closed isn't one any more. */
const isInTerminal = [0, 1, 2].some((stream) => isatty(stream));

/**
 * Keeps the process alive when its terminal is closed or the reader of its output ends. `atHangUp` is called when a
 * terminal of its own is closed. Otherwise the signal is ignored, because Node forgets that `nohup` has done so.
 */
export function outliveTerminal(atHangUp = () => {}): void {
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {});
  process.on('SIGHUP', () => isInTerminal && atHangUp());
}
