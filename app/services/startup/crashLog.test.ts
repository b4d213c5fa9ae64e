import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { LOGS_PATH } from '../../config/folders.ts';
import { jsExceptionHandler, logCrashToFile } from './crashLog.ts';

const FILE = `${LOGS_PATH}/rn-crash.log`;
const HYPHENS = '--------------------';

beforeEach(() => phone.files.delete(LOGS_PATH));

test('each crash appends a record of the fixed form', async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 3, 4, 5, 6), toFake: ['Date'] });
  const error = Object.assign(new TypeError('It broke'), { stack: 's'.repeat(2000) });
  await logCrashToFile(error);
  await logCrashToFile({ stack: 't'.repeat(2001) });
  vi.useRealTimers();
  const record = (what: string, stack: string) =>
    `\n${HYPHENS}\nTimestamp: 2026-01-02T03:04:05.006Z\nError: ${what}\nStack:\n${stack}\n${HYPHENS}\n`;
  expect(await phone.files.readText(FILE)).toBe(
    record('TypeError: It broke', 's'.repeat(2000)) +
      record('UnknownError: No message', `${'t'.repeat(2000)}... [TRUNCATED]`),
  );
});

test('only a fatal error is shown, also one without a message, and the next one not on top of it', async () => {
  const show = vi.spyOn(phone.alerts, 'show').mockReturnValue(new Promise(() => {}));
  jsExceptionHandler(new Error('minor'), false);
  expect(show).not.toHaveBeenCalled();
  jsExceptionHandler(undefined, true);
  jsExceptionHandler(new Error('again'), true);
  expect(show).toHaveBeenCalledExactlyOnceWith(
    'Unexpected Error',
    'An unexpected error occurred. Please restart the app.\n\nUnknown error',
    [{ text: 'Close' }],
  );
  await vi.waitFor(async () => expect((await phone.files.readText(FILE)).match(/Timestamp/g)).toHaveLength(3));
});
