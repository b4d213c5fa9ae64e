import { spawn } from 'node:child_process';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import type { Usage } from '../ports/monitor.ts';
import { phone } from '../ports/phone.ts';
import { askPowerShell, askPs, type ProcessUsage, usageOf } from './monitor/processUsage.ts';

describe('monitor', () => {
  const busy = spawn(process.execPath, ['-e', 'const end = Date.now() + 60_000; while (Date.now() < end);']);
  afterEach(() => {
    busy.kill();
  });

  it('measures the processes that run models, until all starters have stopped', async () => {
    const pid = Number(busy.pid);
    device.context.modelProcesses.add(pid).add(2 ** 30);
    const updates: { told: Usage; at: number; read: Promise<ProcessUsage[]> }[] = [];
    phone.monitor.on('update', (told) => updates.push({ told, at: performance.now(), read: usageOf([pid]) }));
    await phone.monitor.start();
    await phone.monitor.start();
    await phone.monitor.stop();
    await expect.poll(() => updates.length, { timeout: 5000 }).toBeGreaterThan(1);
    // On a busy machine it gets only a part of a core.
    const [first = expect.fail(), second = expect.fail()] = updates;
    const [from, to] = (await Promise.all([first.read, second.read])).map(([usage]) => usage?.cpuSeconds ?? 0);
    const share = (Number(to) - Number(from)) / (second.at - first.at);
    expect(second.told.usedCpu).toBeGreaterThan(0);
    expect(Math.abs(second.told.usedCpu - share * 100_000)).toBeLessThan(30);
    expect(second.told.usedRam).toBeGreaterThan(10);

    const [read] = await usageOf([pid]);
    const [asked] = await askPs([pid, 2 ** 30]);
    expect(Math.abs((asked?.cpuSeconds ?? 99) - (read?.cpuSeconds ?? 0))).toBeLessThan(2);
    expect((asked?.memoryBytes ?? 0) / (read?.memoryBytes ?? 1)).toBeCloseTo(1, 0);
    await phone.monitor.stop();
  });

  it('updates at the same rate after a stop and a new start during the first measurement', async () => {
    const updates: number[] = [];
    const stopListening = phone.monitor.on('update', () => updates.push(performance.now()));
    await Promise.all([phone.monitor.start(), phone.monitor.stop(), phone.monitor.start()]);
    await expect.poll(() => updates.length, { timeout: 5000 }).toBeGreaterThan(2);
    await phone.monitor.stop();
    stopListening();
    const [first = 0, , third = 0] = updates;
    expect(third - first).toBeGreaterThan(900);
  });

  it('understands what Windows tells', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    // It fails when one of the processes has ended.
    await writeFile(join(folder, 'powershell'), '#!/bin/sh\nprintf "12 25000000 1048576\\r\\n13 0 5\\r\\n"; exit 1', {
      mode: 0o755,
    });
    vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
    expect(await askPowerShell([12, 13])).toEqual([
      { pid: 12, cpuSeconds: 2.5, memoryBytes: 1_048_576 },
      { pid: 13, cpuSeconds: 0, memoryBytes: 5 },
    ]);
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });
});
