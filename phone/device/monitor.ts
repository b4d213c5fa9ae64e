import { Emitter } from '../ports/events.ts';
import type { Monitor, Usage } from '../ports/monitor.ts';
import type { DeviceContext } from './context.ts';
import { type ProcessUsage, usageOf } from './monitor/processUsage.ts';

const UPDATE_MS = 500;
const MEGABYTE = 1_048_576;

/** The page adds its frame rate. */
export function createMonitor({ page, modelProcesses, onClose }: DeviceContext): Monitor {
  const events = new Emitter<{ update: Usage }>();
  let starters = 0;
  let timer: NodeJS.Timeout | undefined;
  let last = { at: 0, usage: [] as ProcessUsage[] };

  const measure = async () => {
    const usage = await usageOf([...modelProcesses]);
    const now = { at: performance.now(), usage };
    const cpuSeconds = usage.reduce((sum, { pid, cpuSeconds }) => {
      const before = last.usage.find((other) => other.pid === pid);
      return before ? sum + cpuSeconds - before.cpuSeconds : sum;
    }, 0);
    const usedCpu = last.at ? (cpuSeconds / (now.at - last.at)) * 100_000 : 0;
    const usedRam = usage.reduce((sum, { memoryBytes }) => sum + memoryBytes, 0) / MEGABYTE;
    last = now;
    return { usedCpu, usedRam, uiFps: 0 };
  };
  const update = async () => {
    const usage = await measure();
    if (!starters) return;
    events.emit('update', usage);
    timer = setTimeout(update, UPDATE_MS).unref();
  };
  const end = () => {
    starters = 0;
    clearTimeout(timer);
    timer = undefined;
  };
  page.on('detached', end);
  onClose(end);

  return {
    on: (event, listener) => events.on(event, listener),
    async start() {
      if (starters++) return;
      last = { at: 0, usage: [] };
      await measure();
      timer = setTimeout(update, UPDATE_MS).unref();
    },
    async stop() {
      if (starters <= 1) end();
      else starters--;
    },
  };
}
