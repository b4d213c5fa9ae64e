/*
 * Checks that console lines reach the device's log once it asks for them, and earlier ones don't.
 */
import { expect, test, vi } from 'vitest';
import { Emitter } from '../ports/events.ts';
import { serveNativeUtils } from './nativeUtils.ts';

test('each line of the console is sent once as soon as the device keeps a log', async () => {
  const log = vi.fn(async () => {});
  const device = Object.assign(new Emitter<{ restart: undefined; logging: undefined }>(), { log });
  serveNativeUtils(device as never);
  console.info('Before');
  // The second event must not wrap the console again, or each line would be sent twice.
  for (let i = 0; i < 2; i++) device.emit('logging', undefined);
  console.info('Hello', { count: 1 });
  await vi.waitFor(() => expect(log).toHaveBeenCalledExactlyOnceWith(['info Hello {"count":1}']));
});
