import { phone } from '../../../phone/ports/phone.ts';
import { LOGS_PATH } from '../../config/folders.ts';

const CRASH_LOG = `${LOGS_PATH}/rn-crash.log`;
const LINE = '-'.repeat(20);
const LONGEST_STACK = 2000;

/** Whatever was thrown: it needn't be an error. */
type Thrown = Partial<Error> | null | undefined;

/** A step that fails again and again is told once. */
let isTelling = false;

/** Takes what nobody caught. After a fatal error the app may no longer work. */
export function jsExceptionHandler(error: Thrown, isFatal: boolean): void {
  void logCrashToFile(error);
  if (!isFatal || isTelling) return;
  isTelling = true;
  const text = `An unexpected error occurred. Please restart the app.\n\n${error?.message || 'Unknown error'}`;
  phone.alerts
    .show('Unexpected Error', text, [{ text: 'Close' }])
    .catch(console.error)
    .finally(() => {
      isTelling = false;
    });
}

/** Never fails. */
export async function logCrashToFile(error: Thrown): Promise<void> {
  const record = crashRecord(error);
  try {
    if (!(await phone.files.exists(CRASH_LOG))) await phone.files.makeFolder(LOGS_PATH);
    await phone.files.appendText(CRASH_LOG, record);
    console.log('Crash log written to', CRASH_LOG);
  } catch {
    console.error('CRITICAL: Failed to write crash log.', record);
  }
}

function crashRecord(error: Thrown): string {
  const stack = error?.stack ?? '';
  const lines = [
    '',
    LINE,
    `Timestamp: ${new Date().toISOString()}`,
    `Error: ${error?.name || 'UnknownError'}: ${error?.message || 'No message'}`,
    'Stack:',
    stack.length > LONGEST_STACK ? `${stack.slice(0, LONGEST_STACK)}... [TRUNCATED]` : stack,
    LINE,
  ];
  return lines.map((line) => `${line}\n`).join('');
}
