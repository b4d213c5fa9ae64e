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
  /** Number of the latest start or end. Measurements of an earlier one are ignored. */
  let turn = 0;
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
  const update = async (own: number) => {
    const usage = await measure();
    if (own !== turn) return;
    events.emit('update', usage);
    timer = setTimeout(update, UPDATE_MS, own).unref();
  };
  const end = () => {
    starters = 0;
    turn++;
    clearTimeout(timer);
  };
  page.on('detached', end);
  onClose(end);

  return {
    on: (event, listener) => events.on(event, listener),
    async start() {
      if (starters++) return;
      const own = ++turn;
      last = { at: 0, usage: [] };
      await measure();
      if (own === turn) timer = setTimeout(update, UPDATE_MS, own).unref();
    },
    async stop() {
      if (starters <= 1) end();
      else starters--;
    },
  };
}
