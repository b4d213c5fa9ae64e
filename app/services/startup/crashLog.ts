import { phone } from '../../../phone/ports/phone.ts';
import { LOGS_PATH } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { ask } from '../utils/alerts.ts';

const CRASH_LOG = `${LOGS_PATH}/rn-crash.log`;
const LINE = '-'.repeat(20);
const MAX_STACK_LENGTH = 2000;

/** Anything can be thrown, not only errors. */
type Thrown = Partial<Error> | null | undefined;

/** Set while the alert is open: errors may repeat quickly. */
let isAlertOpen = false;

/** Handles uncaught errors. After a fatal one the app may no longer work. */
export function jsExceptionHandler(error: Thrown, isFatal: boolean): void {
  void logCrashToFile(error);
  if (!isFatal || isAlertOpen) return;
  isAlertOpen = true;
  const text = t('An unexpected error occurred. Please restart the app.');
  ask('Unexpected Error', `${text}\n\n${error?.message || t('Unknown error')}`, [{ text: 'Close' }])
    .catch(console.error)
    .finally(() => {
      isAlertOpen = false;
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
    stack.length > MAX_STACK_LENGTH ? `${stack.slice(0, MAX_STACK_LENGTH)}... [TRUNCATED]` : stack,
    LINE,
  ];
  return lines.map((line) => `${line}\n`).join('');
}
