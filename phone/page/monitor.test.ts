/*
 * Runs the monitor on fake timers and checks the frame rate it adds to the device's updates.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Emitter } from '../ports/events.ts';
import type { Usage } from '../ports/monitor.ts';
import { createMonitor } from './monitor.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the frame rate is right from the first update, also after a stop and an immediate new start', async () => {
  const device = Object.assign(new Emitter<{ update: Usage }>(), { start: vi.fn(), stop: vi.fn() });
  const monitor = createMonitor(device as never);
  const rates: number[] = [];
  monitor.on('update', ({ uiFps }) => rates.push(uiFps));
  // This minute must not count: 62 frames over 61 seconds would give a rate of about 1.
  await vi.advanceTimersByTimeAsync(60_000);
  // The stop has to end the first counting loop, or two would run and double the rate to about
  // 124.
  await Promise.all([monitor.start(), monitor.stop(), monitor.start()]);
  for (let i = 0; i < 2; i++) {
    await vi.advanceTimersByTimeAsync(1000);
    device.emit('update', { usedCpu: 0, usedRam: 0, uiFps: 0 });
  }
  // A frame takes 16 ms here.
  for (const rate of rates) expect(Math.abs(rate - 62)).toBeLessThan(3);
  expect(rates).toHaveLength(2);
  await monitor.stop();
});
