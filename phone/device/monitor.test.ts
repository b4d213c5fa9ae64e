import { spawn } from 'node:child_process';
import { afterEach, describe, expect, it } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import type { Usage } from '../ports/monitor.ts';
import { phone } from '../ports/phone.ts';
import { askPs, usageOf } from './monitor/processUsage.ts';

describe('monitor', () => {
  const busy = spawn(process.execPath, ['-e', 'const end = Date.now() + 5000; while (Date.now() < end);']);
  afterEach(() => {
    busy.kill();
  });

  it('measures the processes that run models, until all starters have stopped', async () => {
    device.context.modelProcesses.add(Number(busy.pid)).add(2 ** 30);
    const updates: Usage[] = [];
    phone.monitor.on('update', (usage) => updates.push(usage));
    await phone.monitor.start();
    await phone.monitor.start();
    await phone.monitor.stop();
    await expect.poll(() => updates.length, { timeout: 5000 }).toBe(2);
    expect(updates[1]?.usedCpu).toBeGreaterThan(30);
    expect(updates[1]?.usedCpu).toBeLessThan(200);
    expect(updates[1]?.usedRam).toBeGreaterThan(10);

    const [read] = await usageOf([Number(busy.pid)]);
    const [asked] = await askPs([Number(busy.pid), 2 ** 30]);
    expect(Math.abs((asked?.cpuSeconds ?? 99) - (read?.cpuSeconds ?? 0))).toBeLessThan(2);
    expect((asked?.memoryBytes ?? 0) / (read?.memoryBytes ?? 1)).toBeCloseTo(1, 0);
    await phone.monitor.stop();
  });
});
